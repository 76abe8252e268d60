import type { InputHTMLAttributes, ReactNode, Ref } from 'react';
import { isComposing } from './composing';
import { FieldBox } from './FieldBox';

interface InputProps
  extends Omit<InputHTMLAttributes<HTMLInputElement>, 'value' | 'onChange' | 'prefix' | 'size'> {
  ref?: Ref<HTMLInputElement>;
  value: string;
  onChange?: (value: string) => void;
  password?: boolean;
  prefix?: ReactNode;
  suffix?: ReactNode;
  /** What is wrong with the value. */
  error?: string;
  /** Not while the field is read-only, which it is while its value is on the way. */
  onEnter?: () => void;
}

export const Input = ({
  onChange,
  password,
  prefix,
  suffix,
  error,
  onEnter,
  className,
  ...rest
}: InputProps) => (
  <FieldBox error={error} className={className}>
    {tie => (
      <>
        {prefix && <span className="lu-input__side">{prefix}</span>}
        <input
          type={password ? 'password' : 'text'}
          spellCheck={false}
          {...rest}
          {...tie}
          onChange={event => onChange?.(event.target.value)}
          onFocus={event => {
            if (rest.readOnly) event.target.select();
            rest.onFocus?.(event);
          }}
          onKeyDown={event => {
            rest.onKeyDown?.(event);
            if (event.key === 'Enter' && !rest.readOnly && !isComposing(event)) onEnter?.();
          }}
        />
        {suffix && <span className="lu-input__side">{suffix}</span>}
      </>
    )}
  </FieldBox>
);
