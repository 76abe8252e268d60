import type { FormEvent, ReactNode } from 'react';
import './SafeForm.css';

interface SafeFormProps {
  /** For the button below the dialog that sends it. */
  id: string;
  /** Why it wasn't taken. */
  error: string;
  onSubmit: () => void;
  children: ReactNode;
}

/** The fields of a dialog about passwords. Enter does the same as the dialog's main button. */
export const SafeForm = ({ id, error, onSubmit, children }: SafeFormProps) => (
  <form
    id={id}
    className="safe-form"
    noValidate
    onSubmit={(event: FormEvent) => {
      event.preventDefault();
      onSubmit();
    }}
  >
    {children}
    <div className="safe-form__error" role="alert">
      {error}
    </div>
  </form>
);

/** The fields name themselves for screen readers: a button may stand beside one. */
export const SafeFormField = ({ label, children }: { label: string; children: ReactNode }) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the field comes with the children
  <label className="safe-form__field">
    {label}
    {children}
  </label>
);
