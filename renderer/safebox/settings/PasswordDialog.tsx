import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Field, FormDialog, type FormDialogProps, Input } from '../../kit';
import { useAttempt } from './useAttempt';

interface PasswordField<Name> {
  name: Name;
  label: string;
  placeholder: string;
}

interface PasswordDialogProps<Name extends string>
  extends Pick<FormDialogProps, 'title' | 'steps' | 'danger' | 'confirmText' | 'onClose'> {
  hint?: string;
  fields: PasswordField<Name>[];
  busyText: string;
  /** What is wrong with what was typed; else an empty text. */
  problemOf: (typed: Record<Name, string>) => string;
  /** Answers why the service didn't take it, if it didn't. */
  onConfirm: (typed: Record<Name, string>) => Promise<string | undefined>;
  /** For a failure that has no words of its own. */
  failureText: string;
}

/** Asks for one password or several. They live as long as the dialog. */
export function PasswordDialog<Name extends string>(props: PasswordDialogProps<Name>) {
  const { hint, fields, busyText, confirmText, problemOf, onConfirm, failureText, ...dialog } = props;
  const [typed, setTyped] = useState<Partial<Record<Name, string>>>({});
  const { busy, error, setError, attempt } = useAttempt();
  const textOf = (name: Name) => typed[name] ?? '';

  const confirm = () => {
    const all = Object.fromEntries(fields.map(({ name }) => [name, textOf(name)])) as Record<Name, string>;
    const problem = problemOf(all);
    if (problem) setError(problem);
    else void attempt(() => onConfirm(all), failureText);
  };
  return (
    <FormDialog
      {...dialog}
      busy={busy}
      error={error}
      confirmText={busy ? busyText : confirmText}
      onConfirm={confirm}
    >
      {hint && <p className="lu-form__hint">{hint}</p>}
      {fields.map(({ name, label, placeholder }, position) => (
        <Field key={name} label={label}>
          <Input
            password
            autoFocus={position === 0}
            placeholder={placeholder}
            value={textOf(name)}
            readOnly={busy}
            onChange={text => {
              setTyped({ ...typed, [name]: text });
              setError('');
            }}
          />
        </Field>
      ))}
    </FormDialog>
  );
}

/** For a password that takes the place of another. */
export const newPasswordFields = (placeholder: string) => [
  { name: 'password' as const, label: translate('新密码'), placeholder },
  { name: 'repeated' as const, label: translate('确认新密码'), placeholder: translate('请再次输入新密码') },
];
