import { type ReactNode, useEffect, useRef } from 'react';
import { KitIcon } from './icons/KitIcon';
import { joinClasses } from './joinClasses';
import './Choice.css';
import './Checkbox.css';

interface CheckboxProps {
  checked: boolean;
  /** Some of what it stands for is checked, and some is not. */
  mixed?: boolean;
  /** Stands beside the box; a text as `aria-label` names a box that stands alone. */
  label?: ReactNode;
  'aria-label'?: string;
  disabled?: boolean;
  tabIndex?: number;
  onChange: (checked: boolean) => void;
}

export function Checkbox({ checked, mixed = false, label, disabled, onChange, ...rest }: CheckboxProps) {
  const input = useRef<HTMLInputElement>(null);
  // After each drawing: a click takes the mixed state away.
  useEffect(() => {
    if (input.current) input.current.indeterminate = mixed;
  });
  const box = (
    <span className={joinClasses('lu-checkbox', (checked || mixed) && 'lu-checkbox--on')}>
      <input
        {...rest}
        ref={input}
        className="lu-checkbox__input"
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={event => onChange(event.target.checked)}
      />
      {(checked || mixed) && <KitIcon id={mixed ? 'minimize' : 'check'} size={12} strokeWidth={3} />}
    </span>
  );
  if (!label) return box;
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is the control
    <label className={joinClasses('lu-choice', disabled && 'lu-choice--disabled')}>
      {box}
      <span className="lu-choice__label">{label}</span>
    </label>
  );
}
