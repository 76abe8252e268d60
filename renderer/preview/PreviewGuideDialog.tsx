import type { DiskItem } from '../../common/diskItem';
import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { Button, EllipsisText, ModalDialog } from '../kit';
import { useDownloading } from '../transfer/menus/useDownloading';
import './PreviewGuideDialog.css';

interface PreviewGuideDialogProps {
  item: DiskItem;
  onClose: () => void;
}

/** Pictures to people, though nothing here draws them. */
const otherPictures = ['tiff', 'ico'];

/** Nothing shows this file: its user may want to have it. */
export function PreviewGuideDialog({ item, onClose }: PreviewGuideDialogProps) {
  const { actions } = useDownloading({ selected: [item], refresh: async () => {}, clearSelection() {} });
  const download = actions.download ?? actions.turboDownload;
  const ext = extOfName(item.name);
  return (
    <ModalDialog
      open
      label={item.name}
      onClose={onClose}
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {translate('取消')}
          </Button>
          <Button
            theme="primary"
            onClick={() => {
              onClose();
              download?.onClick();
            }}
          >
            {translate('下载')}
          </Button>
        </>
      }
    >
      <div className="preview-guide">
        <FileTypeIcon ext={ext} size={48} />
        <EllipsisText className="preview-guide__name" text={item.name || translate('未知文件')} />
        <p>
          {otherPictures.includes(ext ?? '')
            ? translate('该图片无法预览，请下载后查看')
            : translate('此文件类型无法预览，推荐下载后打开')}
        </p>
      </div>
    </ModalDialog>
  );
}
