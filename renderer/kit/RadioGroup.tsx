import { Radio } from '@base-ui/react/radio';
import { RadioGroup as Base } from '@base-ui/react/radio-group';
import type { ReactNode } from 'react';
import { joinClasses } from './joinClasses';
import './Choice.css';
import './RadioGroup.css';

interface RadioGroupProps<Value> {
  options: { value: Value; label: ReactNode; disabled?: boolean }[];
  value: Value;
  label: string;
  disabled?: boolean;
  onChange: (value: Value) => void;
}

export const RadioGroup = <Value extends string | number>(props: RadioGroupProps<Value>) => (
  <Base
    className="lu-radio-group"
    aria-label={props.label}
    value={props.value}
    disabled={props.disabled}
    onValueChange={value => props.onChange(value as Value)}
  >
    {props.options.map(({ value, label, disabled = props.disabled }) => (
      // biome-ignore lint/a11y/noLabelWithoutControl: the radio button is the control
      <label key={value} className={joinClasses('lu-choice', disabled && 'lu-choice--disabled')}>
        <Radio.Root className="lu-radio" value={value} disabled={disabled} />
        <span className="lu-choice__label">{label}</span>
      </label>
    ))}
  </Base>
);
