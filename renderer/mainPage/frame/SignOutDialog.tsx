import { translate } from '../../foundation/i18n/i18n';
import { ConfirmDialog, Mark } from '../../kit';
import './SignOutDialog.css';

interface SignOutDialogProps {
  open: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

export function SignOutDialog({ open, ...answers }: SignOutDialogProps) {
  return (
    <ConfirmDialog
      open={open}
      icon="info-circle"
      label={translate('确定退出Harbel')}
      title={
        <span className="sign-out__product">
          <Mark size={20} />
          {translate('Valdren Harbel')}
        </span>
      }
      content={translate('确定退出Harbel')}
      detail={translate('退出Harbel后，文件将无法同步')}
      {...answers}
    />
  );
}
