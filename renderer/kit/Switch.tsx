import { Switch as Base } from '@base-ui/react/switch';
import './Switch.css';

interface SwitchProps {
  checked: boolean;
  label: string;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
}

export const Switch = ({ checked, label, disabled, onChange }: SwitchProps) => (
  <Base.Root
    className="lu-switch"
    aria-label={label}
    checked={checked}
    disabled={disabled}
    onCheckedChange={onChange}
  >
    <Base.Thumb className="lu-switch__knob" />
  </Base.Root>
);
