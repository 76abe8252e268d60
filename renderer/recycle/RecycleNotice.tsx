import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { translate } from '../foundation/i18n/i18n';
import { Button, ModalDialog } from '../kit';
import type { RecycleRow } from './recycleRows';

/** Tells who wants to open a deleted file how to do it. */
export function RecycleNotice({ row, onClose }: { row: RecycleRow; onClose: () => void }) {
  const { name, isDir, fileTypeKind, ext, sizeText } = row;
  return (
    <ModalDialog
      open
      isQuestion
      label={name}
      footer={
        <Button theme="primary" onClick={onClose}>
          {translate('知道了')}
        </Button>
      }
      onClose={onClose}
    >
      <div className="recycle-notice">
        <FileTypeIcon type={fileTypeKind} ext={ext} size={36} />
        <div>
          <strong>{name}</strong>
          {!isDir && <p>{sizeText}</p>}
        </div>
      </div>
      {translate('此文件无法预览，请从回收站还原后打开')}
    </ModalDialog>
  );
}
