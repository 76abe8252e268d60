import { translate } from '../foundation/i18n/i18n';
import { Button, FileKindPicture, KitIcon, ModalDialog } from '../kit';
import './DecompressVipDialog.css';

interface DecompressVipDialogProps {
  open: boolean;
  onClose: () => void;
  onOpenVip: () => void;
}

const benefits = () => [
  translate('6TB 存储空间'),
  translate('极速下载'),
  translate('40GB/天 上传'),
  translate('搜索文档正文内容'),
  translate('4G内 在线解压'),
  translate('更多功能…'),
];

/** Offers the membership with which an archive can be looked into and unpacked. */
export const DecompressVipDialog = ({ open, onClose, onOpenVip }: DecompressVipDialogProps) => (
  <ModalDialog
    open={open}
    label={translate('超级会员专享4GB内在线解压')}
    onClose={onClose}
    footer={
      <Button theme="lamp" block onClick={onOpenVip}>
        {translate('开通超级会员')}
      </Button>
    }
  >
    <div className="decompress-vip">
      <FileKindPicture kind="zip" size={64} />
      <h2>{translate('超级会员专享4GB内在线解压')}</h2>
      <p>{translate('成为超级会员，随时随地轻松存储')}</p>
      <ul>
        {benefits().map(benefit => (
          <li key={benefit}>
            <KitIcon id="check" size={16} />
            {benefit}
          </li>
        ))}
      </ul>
    </div>
  </ModalDialog>
);
