import { Dialog } from '@base-ui/react/dialog';
import { type ReactNode, useRef } from 'react';
import { useBlockingOverlay } from '../foundation/page/blockingOverlay';
import { fromFirstOpening } from './fromFirstOpening';
import { useReturnFocus } from './useReturnFocus';
import './dialog/Dialog.css';
import './Drawer.css';

interface DrawerProps {
  open: boolean;
  label: string;
  onClose: () => void;
  children: ReactNode;
}

/** A dialog that comes in from the right edge and takes the whole height. */
export const Drawer = fromFirstOpening(function Drawer({ open, label, onClose, children }: DrawerProps) {
  const popup = useRef<HTMLDivElement>(null);
  useReturnFocus(open, popup);
  useBlockingOverlay(open);
  return (
    <Dialog.Root open={open} onOpenChange={stays => stays || onClose()}>
      <Dialog.Portal>
        <Dialog.Backdrop className="lu-dialog__mask" />
        <Dialog.Popup
          ref={popup}
          className="lu-drawer"
          aria-label={label}
          initialFocus={popup}
          finalFocus={false}
        >
          {children}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  );
});
