import { type ReactNode, useId } from 'react';
import { joinClasses } from './joinClasses';
import './Input.css';

interface FieldBoxProps {
  error?: string;
  area?: boolean;
  className?: string;
  /** Draws the field itself with the attributes that tie it to its error. */
  children: (tie: { className: string; 'aria-invalid'?: true; 'aria-describedby'?: string }) => ReactNode;
}

/** The frame around a field, and what is wrong with its value. */
export function FieldBox({ error, area, className, children }: FieldBoxProps) {
  const errorId = useId();
  return (
    <div className={joinClasses('lu-input', className)}>
      <div
        className={joinClasses(
          'lu-input__box',
          area && 'lu-input__box--area',
          Boolean(error) && 'lu-input__box--wrong',
        )}
      >
        {children({
          className: 'lu-input__field',
          ...(error && { 'aria-invalid': true, 'aria-describedby': errorId }),
        })}
      </div>
      {error && (
        <div className="lu-input__error" id={errorId} role="alert">
          {error}
        </div>
      )}
    </div>
  );
}
