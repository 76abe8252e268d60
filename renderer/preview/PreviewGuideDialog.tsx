import type { DiskItem } from '../../common/diskItem';
import { translate } from '../foundation/i18n/i18n';
import { Button, ModalDialog } from '../kit';
import { GuideDownload, PreviewGuide } from './PreviewGuide';

interface PreviewGuideDialogProps {
  item: DiskItem;
  onClose: () => void;
}

export const PreviewGuideDialog = ({ item, onClose }: PreviewGuideDialogProps) => (
  <ModalDialog
    open
    label={item.name}
    onClose={onClose}
    footer={
      <>
        <Button variant="outline" onClick={onClose}>
          {translate('取消')}
        </Button>
        <GuideDownload item={item} onClose={onClose} />
      </>
    }
  >
    <PreviewGuide item={item} />
  </ModalDialog>
);
