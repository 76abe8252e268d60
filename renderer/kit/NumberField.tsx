import { NumberField as Base } from '@base-ui/react/number-field';
import { FieldBox } from './FieldBox';
import { joinClasses } from './joinClasses';
import './NumberField.css';

interface NumberFieldProps {
  value: number;
  onChange: (value: number) => void;
  label: string;
  min?: number;
  max?: number;
  /** Fills the number up with zeros, as on a clock. */
  digits?: number;
  /** Stands behind the field. */
  unit?: string;
  /** Shown in place of 0. */
  placeholder?: string;
  disabled?: boolean;
}

/** A field for whole numbers. What is no number counts as 0, and what is out of range as the nearest in it. */
export function NumberField({
  value,
  onChange,
  label,
  min = 0,
  max = Infinity,
  digits,
  ...props
}: NumberFieldProps) {
  const { unit, placeholder, disabled } = props;
  return (
    <Base.Root
      className={joinClasses('lu-number', Boolean(digits) && 'lu-number--short')}
      value={placeholder && !value ? null : value}
      onValueChange={typed => onChange(Math.min(Math.max(Math.trunc(typed ?? 0), min), max))}
      min={min}
      max={max}
      locale="en-US"
      format={{ useGrouping: false, maximumFractionDigits: 0, minimumIntegerDigits: digits }}
      disabled={disabled}
    >
      <FieldBox>
        {tie => (
          <Base.Input
            {...tie}
            aria-label={label}
            placeholder={placeholder}
            // What follows the comma of "1,024" wouldn't count.
            onKeyDown={event => event.key === ',' && event.preventDefault()}
          />
        )}
      </FieldBox>
      {unit && <span className="lu-number__unit">{unit}</span>}
    </Base.Root>
  );
}
