import { FileThumb } from '../../fileList/controls/FileThumb';
import { translate } from '../../foundation/i18n/i18n';
import { Button, EllipsisText, Input, ModalDialog } from '../../kit';
import { fromFirstOpening } from '../../kit/fromFirstOpening';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { copyWithNotice } from '../links/copyWithNotice';
import { QrPicture } from '../QrPicture';
import { DeadlineField } from './DeadlineField';
import { useInbox } from './useInbox';
import './InboxDialog.css';

interface InboxDialogProps {
  open: boolean;
  dirName: string;
  inboxUrl: string;
  inboxKey: string;
  onClose: () => void;
}

/** Shows the link by which others send files into a folder. */
export const InboxDialog = fromFirstOpening(function InboxDialog({
  open,
  dirName,
  inboxUrl,
  inboxKey,
  onClose,
}: InboxDialogProps) {
  const { setExpiredTime, copyLink } = useInbox();

  const setDeadline = async (time: number) => {
    const isSet = await attempt(
      () => setExpiredTime.runOrThrow(inboxKey, time),
      translate('设置截止时间失败'),
    );
    if (isSet) showToast(translate('截止时间设置成功'));
    return isSet;
  };

  return (
    <ModalDialog open={open} title={translate('收集文件')} width={480} onClose={onClose}>
      <div className="inbox-dialog">
        <div className="inbox-dialog__folder">
          <FileThumb fallbackType="folder" variant="inbox" size={48} />
          <EllipsisText text={dirName} />
        </div>
        <div className="inbox-dialog__link">
          <Input readOnly value={inboxUrl} aria-label={translate('链接')} />
          <Button theme="primary" onClick={() => void copyWithNotice(() => copyLink.runOrThrow(inboxUrl))}>
            {translate('复制')}
          </Button>
        </div>
        {/* Each link has a deadline of its own. */}
        <DeadlineField key={inboxKey} onSet={setDeadline} />
        <div className="inbox-dialog__qr">
          <QrPicture address={inboxUrl} alt={translate('收集二维码')} size={120} />
          <div>
            <strong>{translate('扫描二维码')}</strong>
            {translate('点击Yelk或Tolvo右上角 ··· 分享')}
          </div>
        </div>
      </div>
    </ModalDialog>
  );
});
