import { Checkbox as Base } from '@base-ui/react/checkbox';
import type { ReactNode } from 'react';
import { KitIcon } from './icons/KitIcon';
import { joinClasses } from './joinClasses';
import './Checkbox.css';

interface CheckboxProps {
  checked: boolean;
  /** Some of what it stands for is checked, and some is not. */
  mixed?: boolean;
  /** Stands beside the box; a text as `aria-label` names a box that stands alone. */
  label?: ReactNode;
  'aria-label'?: string;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
}

export function Checkbox({ checked, mixed = false, label, disabled, onChange, ...rest }: CheckboxProps) {
  const box = (
    <Base.Root
      {...rest}
      className="lu-checkbox"
      checked={checked}
      indeterminate={mixed}
      disabled={disabled}
      onCheckedChange={onChange}
    >
      {(checked || mixed) && <KitIcon id={mixed ? 'minimize' : 'check'} strokeWidth={3} />}
    </Base.Root>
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
