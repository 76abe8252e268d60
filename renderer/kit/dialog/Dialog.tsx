import { Dialog as Base } from '@base-ui/react/dialog';
import { type CSSProperties, type RefObject, useEffect, useId, useRef } from 'react';
import { useIsActivePage } from '../../foundation/page/activePage';
import { useBlockingOverlay } from '../../foundation/page/blockingOverlay';
import { joinClasses } from '../joinClasses';
import { useKitConfig } from '../kitConfig';
import { useReturnFocus } from '../useReturnFocus';
import { DialogCard, type DialogCardProps } from './DialogCard';
import { shiftFromLastClick } from './lastClick';
import { topDialog } from './topDialog';
import './Dialog.css';

export interface DialogProps extends DialogCardProps {
  visible: boolean;
  /** The widest that the dialog gets, in pixels. */
  width?: number;
  /** The accessible name of a dialog without a header. */
  label?: string;
  /** It asks or tells something, which screen readers say as soon as it opens. */
  isQuestion?: boolean;
  /** Without a value the kit's configuration decides. */
  closeOnEscKeydown?: boolean;
  closeOnOverlayClick?: boolean;
  /** Where the focus starts: by default in the first field, else on the main button. */
  initialFocus?: RefObject<HTMLElement | null>;
  /** Where the dialog is drawn, when not in the body. */
  container?: HTMLElement;
  /** The user wants the dialog gone: by its cross, by Escape or by a press beside it. */
  onClose: () => void;
}

const firstFocus = [
  // Of radio buttons, the chosen one.
  '.lu-dialog__body :is(input:not([type="radio"]:not(:checked)), textarea):enabled',
  '.lu-dialog__footer .lu-button:last-child',
];

function focusDialog(dialog: HTMLElement | undefined): void {
  if (dialog && !dialog.contains(document.activeElement)) dialog.focus({ preventScroll: true });
}

export function Dialog(props: DialogProps) {
  const { visible, width = 400, label, isQuestion, initialFocus, container, onClose, ...card } = props;
  // A hidden page's question waits until somebody comes back to the page.
  const isOpen = useIsActivePage() && visible;
  const config = useKitConfig().dialog;
  const { closeOnEscKeydown = config.closeOnEscKeydown, closeOnOverlayClick = config.closeOnOverlayClick } =
    props;
  const popup = useRef<HTMLDivElement>(null);
  const bodyId = useId();
  useReturnFocus(isOpen, popup);
  // Of several open dialogs, the next one on top gets the focus: what had it before may lie behind them.
  useEffect(() => (isOpen ? () => focusDialog(topDialog(popup.current)) : undefined), [isOpen]);
  useBlockingOverlay(isOpen);
  const fullscreen = props.mode === 'full-screen';

  const focusTarget = () => {
    if (initialFocus?.current) return initialFocus.current;
    for (const selector of firstFocus) {
      const found = popup.current?.querySelector<HTMLElement>(selector);
      if (found) return found;
    }
    return popup.current;
  };

  /** The library itself would wait for the next frame, and a quick key would go to what lies behind. */
  const focusAtOnce = () => {
    if (popup.current === topDialog() && !popup.current?.contains(document.activeElement))
      focusTarget()?.focus({ preventScroll: true });
    return false;
  };

  return (
    <Base.Root
      open={isOpen}
      disablePointerDismissal={!closeOnOverlayClick}
      onOpenChange={(open, details) => {
        const { reason, event } = details;
        if (reason === 'escape-key' && (event.defaultPrevented || popup.current !== topDialog())) {
          details.cancel();
          details.allowPropagation();
          return;
        }
        // Of a double-click the first half opens the dialog, and the second half falls beside it.
        const isSecondClick = reason === 'outside-press' && 'detail' in event && Number(event.detail) > 1;
        if (!open && !isSecondClick && (reason !== 'escape-key' || closeOnEscKeydown)) onClose();
      }}
    >
      <Base.Portal container={container}>
        <Base.Backdrop className="lu-dialog__mask" forceRender />
        <div className={joinClasses('lu-dialog__frame', fullscreen && 'lu-dialog__frame--fullscreen')}>
          <Base.Popup
            ref={popup}
            className="lu-dialog__popup"
            style={
              {
                maxWidth: fullscreen ? undefined : width,
                '--lu-dialog-from': shiftFromLastClick(),
              } as CSSProperties
            }
            aria-modal
            {...(isQuestion && { role: 'alertdialog', 'aria-describedby': bodyId })}
            aria-label={label ?? (typeof props.header === 'string' ? props.header : undefined)}
            initialFocus={focusAtOnce}
            finalFocus={false}
          >
            <DialogCard
              {...card}
              bodyId={bodyId}
              onCloseBtnClick={event => {
                card.onCloseBtnClick?.(event);
                onClose();
              }}
            />
          </Base.Popup>
        </div>
      </Base.Portal>
    </Base.Root>
  );
}
