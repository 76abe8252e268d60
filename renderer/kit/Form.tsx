import type { ReactNode } from 'react';
import './Form.css';

interface FormProps {
  /** Ties a button to it that stands elsewhere. */
  id?: string;
  /** What is wrong with the fields, or why they weren't taken. */
  error?: string;
  onSubmit: () => void;
  children?: ReactNode;
}

/** Fields that are sent together. Enter in one of them does the same as the main button. */
export const Form = ({ id, error, onSubmit, children }: FormProps) => (
  <form
    id={id}
    className="lu-form"
    noValidate
    autoComplete="off"
    onSubmit={event => {
      event.preventDefault();
      onSubmit();
    }}
  >
    {children}
    {/* Screen readers would miss the first text of an element that comes with it. */}
    <p className="lu-form__error" role="alert">
      {error}
    </p>
  </form>
);
