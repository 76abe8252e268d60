import { mergeProps } from '@base-ui/react/merge-props';
import { Tooltip as Base } from '@base-ui/react/tooltip';
import { cloneElement, type HTMLAttributes, type ReactElement, useEffect, useState } from 'react';
import './Tooltip.css';

const delay = 400;

type Placement = 'top' | 'bottom' | 'left' | 'right';

interface TooltipProps {
  /** Without a text there is no tip. */
  text?: string;
  placement?: Placement;
  /** Asked each time before the tip shows. */
  showIf?: (control: Element) => boolean;
  /** The control that the tip is about: one element that takes the usual attributes. */
  children: ReactElement<HTMLAttributes<HTMLElement>>;
}

/** A short text beside a control while the pointer or the focus is on it, also when the control is disabled. */
export function Tooltip({ text, placement = 'top', showIf, children }: TooltipProps) {
  const [control, setControl] = useState<Element | null>(null);
  const show = (element: Element) => {
    if (text && showIf?.(element) !== false) setControl(element);
  };
  const hide = () => setControl(null);
  const watch: HTMLAttributes<HTMLElement> = {
    onPointerEnter: event => event.pointerType === 'mouse' && show(event.currentTarget),
    onPointerLeave: hide,
    onPointerDown: hide,
    onFocus: event => event.target.matches(':focus-visible') && show(event.currentTarget),
    onBlur: hide,
  };
  return (
    <>
      {cloneElement(children, mergeProps<'div'>(watch, children.props))}
      {control && <Tip text={text} placement={placement} control={control} onClose={hide} />}
    </>
  );
}

interface TipProps {
  text?: string;
  placement: Placement;
  control: Element;
  onClose: () => void;
}

/** Made only when it is needed: a list has hundreds of texts that may have a tip. */
function Tip({ text, placement, control, onClose }: TipProps) {
  const [open, setOpen] = useState(false);
  useEffect(() => {
    const timer = setTimeout(setOpen, delay, true);
    return () => clearTimeout(timer);
  }, []);
  return (
    <Base.Root open={open} onOpenChange={stays => stays || onClose()}>
      <Base.Portal>
        <Base.Positioner anchor={control} side={placement} sideOffset={8} collisionPadding={8}>
          <Base.Popup className="lu-tooltip" role="tooltip">
            {text}
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
