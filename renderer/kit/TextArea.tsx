import type { Ref, TextareaHTMLAttributes } from 'react';
import { FieldBox } from './FieldBox';

interface TextAreaProps extends Omit<TextareaHTMLAttributes<HTMLTextAreaElement>, 'value' | 'onChange'> {
  ref?: Ref<HTMLTextAreaElement>;
  value: string;
  onChange?: (value: string) => void;
  /** What is wrong with the value. */
  error?: string;
}

export const TextArea = ({ rows = 4, onChange, error, className, ...rest }: TextAreaProps) => (
  <FieldBox error={error} className={className} area>
    {tie => <textarea rows={rows} {...rest} {...tie} onChange={event => onChange?.(event.target.value)} />}
  </FieldBox>
);
