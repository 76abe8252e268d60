import { translate } from '../../foundation/i18n/i18n';
import { ConfirmDialog } from '../../kit';
import { useBlockingOverlay } from '../hooks/blockingOverlay';

interface SignOutDialogProps {
  open: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

export function SignOutDialog({ open, ...answers }: SignOutDialogProps) {
  useBlockingOverlay(open);
  return (
    <ConfirmDialog
      open={open}
      icon="info-circle"
      title={translate('确定退出Harbel')}
      content={translate('退出Harbel后，文件将无法同步')}
      {...answers}
    />
  );
}
