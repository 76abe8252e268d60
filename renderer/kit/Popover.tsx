import { Popover as Base } from '@base-ui/react/popover';
import { type KeyboardEvent, type ReactNode, type RefObject, useCallback, useRef } from 'react';
import { useCoveredMenu } from '../foundation/page/blockingOverlay';
import { type Anchor, comesFromAnchor } from './anchor';
import { dropSecondClick } from './dropSecondClick';
import { fromFirstOpening } from './fromFirstOpening';
import { useReturnFocus } from './useReturnFocus';
import './Popover.css';

interface PopoverProps {
  open: boolean;
  anchor: Anchor;
  placement?: 'top' | 'bottom' | 'left' | 'right';
  align?: 'start' | 'center' | 'end';
  /** Leaves the focus where it is, such as in the field that the panel helps. */
  keepFocus?: boolean;
  /** Tab stays in the panel, and a press beside it closes it and does nothing else; or only the former. */
  modal?: boolean | 'trap-focus';
  label?: string;
  /** What is read out first, and takes the focus. By default it is the panel with all that is in it. */
  beginning?: RefObject<HTMLElement | null>;
  onClose: () => void;
  children: ReactNode;
}

/** Arrows lead from one entry to the next, as in a menu. */
function walkEntries(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
  if (!step || event.target instanceof HTMLInputElement) return;
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('button:not([hidden]), a[href]')];
  const place = entries.indexOf(event.target as HTMLElement);
  event.preventDefault();
  entries.at(place < 0 && step < 0 ? -1 : (place + step) % entries.length)?.focus();
}

/** A panel that hangs on a control. Unless it is modal, the page around it stays in use. */
export const Popover = fromFirstOpening(function Popover(props: PopoverProps) {
  const { open, anchor, keepFocus = false, beginning } = props;
  const panel = useRef<HTMLDivElement>(null);
  useReturnFocus(open, panel);
  useCoveredMenu(open, props.onClose);
  /** The library waits for the next frame, and a quick key would go to what lies behind. */
  const focusAtOnce = useCallback(
    (element: HTMLDivElement | null) => {
      panel.current = element;
      if (!element || keepFocus || element.contains(document.activeElement)) return;
      (beginning?.current ?? element).focus({ preventScroll: true });
    },
    [keepFocus, beginning],
  );
  return (
    <Base.Root
      open={open}
      modal={props.modal ?? false}
      onOpenChange={(stays, { reason, event }) => {
        if (!stays && !comesFromAnchor(anchor, reason, event)) props.onClose();
      }}
    >
      <Base.Portal>
        <Base.Positioner
          anchor={anchor}
          positionMethod="fixed"
          side={props.placement ?? 'bottom'}
          align={props.align ?? 'start'}
          sideOffset={4}
          collisionPadding={8}
        >
          <Base.Popup
            ref={focusAtOnce}
            className="lu-popover"
            onKeyDown={walkEntries}
            onClickCapture={dropSecondClick}
            aria-label={props.label}
            // Not its first entry, which a second Enter would press.
            initialFocus={keepFocus ? false : (beginning ?? panel)}
            finalFocus={false}
          >
            {props.children}
            {/* The library keeps Tab in a modal panel only when that has a button of this kind. */}
            {props.modal && <Base.Close hidden />}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
});
