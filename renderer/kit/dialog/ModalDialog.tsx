import type { ReactNode, RefObject } from 'react';
import { fromFirstOpening } from '../fromFirstOpening';
import { Dialog } from './Dialog';

interface ModalDialogProps {
  open: boolean;
  /** If it isn't a text, say by `label` what the dialog is. */
  title?: ReactNode;
  label?: string;
  isQuestion?: boolean;
  /** In pixels, 360 to 480. */
  width?: number;
  showClose?: boolean;
  footer?: ReactNode;
  onClose: () => void;
  closeOnEsc?: boolean;
  closeOnBackdrop?: boolean;
  initialFocus?: RefObject<HTMLElement | null>;
  children?: ReactNode;
}

/** The frame of every dialog that a screen fills itself. */
export const ModalDialog = fromFirstOpening(function ModalDialog({
  open,
  title,
  showClose = true,
  footer = false,
  closeOnEsc,
  closeOnBackdrop,
  ...rest
}: ModalDialogProps) {
  return (
    <Dialog
      visible={open}
      header={title || true}
      closeBtn={showClose}
      footer={footer}
      closeOnEscKeydown={closeOnEsc}
      closeOnOverlayClick={closeOnBackdrop}
      {...rest}
    />
  );
});
