import { unbuiltDialog, unbuiltHook } from '../foundation/unbuilt';

export const useSafeBoxGuard = unbuiltHook<{
  /** Does it when the safe box can be used; else a dialog tells why not. */
  guard: (action: () => void) => void;
  /** Whether the error was one of those that a dialog tells. */
  handleMoveInError: (error: unknown) => boolean;
  vipDialogOpen: boolean;
  vipDialogVariant: 'open' | 'renew';
  closeVipDialog: () => void;
  notSetupDialogOpen: boolean;
  closeNotSetupDialog: () => void;
  openVipPage: () => void;
  goToSafeBoxPage: () => void;
}>();

export const SafeBoxVipDialog = unbuiltDialog<{
  open: boolean;
  variant: 'open' | 'renew';
  onClose: () => void;
  onOpenVip: () => void;
}>();
