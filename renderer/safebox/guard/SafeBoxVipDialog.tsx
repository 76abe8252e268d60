import { translate } from '../../foundation/i18n/i18n';
import { Button, EmptyState, ModalDialog, ShortcutPicture } from '../../kit';
import { vipPromptTexts } from '../vipPrompt';

interface SafeBoxVipDialogProps {
  open: boolean;
  /** Whether there was a membership before. */
  variant: 'open' | 'renew';
  onClose: () => void;
  onOpenVip: () => void;
}

export function SafeBoxVipDialog({ open, variant, onClose, onOpenVip }: SafeBoxVipDialogProps) {
  const { title, text } = vipPromptTexts[variant];
  return (
    <ModalDialog
      open={open}
      label={translate(title)}
      width={380}
      onClose={onClose}
      footer={
        <Button theme="lamp" block onClick={onOpenVip}>
          {translate('开通会员')}
        </Button>
      }
    >
      <EmptyState
        picture={<ShortcutPicture place="safe" size={96} />}
        title={translate(title)}
        hint={translate(text)}
      />
    </ModalDialog>
  );
}
