import type { DiskItem } from '../../common/diskItem';
import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { Button, EllipsisText } from '../kit';
import { useDownloading } from '../transfer/menus/useDownloading';
import { previewTypeOf } from './previewTypeOf';
import './PreviewGuide.css';

/** Pictures to people, though nothing here draws them. */
const otherPictures = ['tiff', 'ico'];

/** Nothing shows this file: its user may want to have it. */
export function PreviewGuide({ item }: { item: DiskItem }) {
  const ext = extOfName(item.name);
  const isPicture = previewTypeOf(item) === 'image' || otherPictures.includes(ext ?? '');
  return (
    <div className="preview-guide">
      <FileTypeIcon ext={ext} size={48} />
      <EllipsisText className="preview-guide__name" text={item.name || translate('未知文件')} />
      <p>
        {isPicture
          ? translate('该图片无法预览，请下载后查看')
          : translate('此文件类型无法预览，推荐下载后打开')}
      </p>
    </div>
  );
}

export interface GuideDownloadProps {
  item: DiskItem;
  /** For files outside the drive. */
  onDownload?: (item: DiskItem) => void;
  onClose: () => void;
}

/** Stands beside it, and closes what shows both. */
export function GuideDownload({ item, onDownload, onClose }: GuideDownloadProps) {
  const { actions } = useDownloading({ selected: [item], refresh: async () => {}, clearSelection() {} });
  const download = actions.download ?? actions.turboDownload;
  return (
    <Button
      theme="primary"
      onClick={() => {
        onClose();
        if (onDownload) onDownload(item);
        else download?.onClick();
      }}
    >
      {translate('下载')}
    </Button>
  );
}
