import { Tooltip as Base } from '@base-ui/react/tooltip';
import type { ReactElement } from 'react';
import './Tooltip.css';

interface TooltipProps {
  /** Without a text there is no tip. */
  text?: string;
  placement?: 'top' | 'bottom' | 'left' | 'right';
  /** Asked each time before the tip shows. */
  showIf?: (control: Element) => boolean;
  /** The control that the tip is about: one element that takes a ref and attributes. */
  children: ReactElement;
}

/** A short text beside a control while the pointer or the focus is on it, also when the control is disabled. */
export function Tooltip({ text, placement = 'top', showIf, children }: TooltipProps) {
  return (
    <Base.Root
      disabled={!text}
      onOpenChange={(open, details) => {
        if (open && details.trigger && showIf?.(details.trigger) === false) details.cancel();
      }}
    >
      <Base.Trigger render={children} delay={400} />
      <Base.Portal>
        <Base.Positioner side={placement} sideOffset={8} collisionPadding={8}>
          <Base.Popup className="lu-tooltip" role="tooltip">
            {text}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
