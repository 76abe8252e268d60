import { useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Input, ModalDialog } from '../../kit';
import { QrPicture } from '../QrPicture';
import type { ShareResult } from '../records';
import { linkAddressOf } from '../shareLinks';
import './InviteShareDirDialog.css';

interface InviteShareDirDialogProps {
  open: boolean;
  /** The link that lets people into the group. */
  result: ShareResult | undefined;
  onCopy: (address: string) => void;
  onClose: () => void;
}

export function InviteShareDirDialog({ open, result, onCopy, onClose }: InviteShareDirDialogProps) {
  const copyButton = useRef<HTMLButtonElement>(null);
  const address = result ? linkAddressOf(result) : '';
  return (
    <ModalDialog
      open={open}
      title={translate('邀请好友加入共享组')}
      width={480}
      initialFocus={copyButton}
      onClose={onClose}
    >
      <div className="group-invitation">
        {result?.thumbUrl && <img src={result.thumbUrl} alt={result.shareName} width={96} height={96} />}
        <div className="group-invitation__link">
          <Input readOnly aria-label={translate('邀请好友加入共享组')} value={address} />
          <Button ref={copyButton} theme="primary" onClick={() => onCopy(address)}>
            {translate('复制')}
          </Button>
        </div>
        <p>{translate('复制链接发送给好友即可邀请')}</p>
        <hr />
        {address && (
          <div className="group-invitation__code">
            <QrPicture address={address} alt={translate('邀请二维码')} size={120} />
            <p>
              {translate('扫描二维码')}
              <br />
              {translate('点击Yelk或Tolvo右上角 ••• 分享')}
            </p>
          </div>
        )}
        <p>{translate('严禁存储、处理、传输、发布任何涉密、色情、暴力、侵权等违法违规信息')}</p>
      </div>
    </ModalDialog>
  );
}
