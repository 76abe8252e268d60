import { type KeyboardEvent, useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Input, ModalDialog } from '../../kit';
import { withoutCharacter, withTyped } from './codeEditing';
import './ExtractCodeDialog.css';

interface ExtractCodeDialogProps {
  open: boolean;
  title: string;
  password: string;
  /** How many characters there is room for. */
  length: number;
  canCancelEncryption: boolean;
  loading: boolean;
  onPasswordChange: (password: string) => void;
  onConfirm: () => void;
  onCancelEncryption: () => void;
  onCancel: () => void;
}

/** Edits an extraction code, with a box for each of its characters. */
export function ExtractCodeDialog(props: ExtractCodeDialogProps) {
  const { password, length, loading, onPasswordChange, onConfirm } = props;
  const boxes = useRef<HTMLDivElement>(null);
  const firstBox = useRef<HTMLInputElement>(null);
  const focusBox = (place: number) => boxes.current?.querySelectorAll('input')[place]?.focus();

  const type = (place: number, text: string) => {
    const next = withTyped(password, place, text, length);
    if (next === undefined) return;
    onPasswordChange(next);
    focusBox(place + 1);
  };
  const eraseAt = (place: number) => (event: KeyboardEvent) => {
    if (event.key !== 'Backspace' || loading) return;
    event.preventDefault();
    if (password[place]) onPasswordChange(withoutCharacter(password, place));
    focusBox(place - 1);
  };

  return (
    <ModalDialog
      open={props.open}
      title={props.title}
      initialFocus={firstBox}
      onClose={props.onCancel}
      footer={
        <>
          {props.canCancelEncryption && (
            <Button
              className="code-dialog__remove"
              variant="text"
              disabled={loading}
              onClick={props.onCancelEncryption}
            >
              {translate('取消提取码')}
            </Button>
          )}
          <Button variant="outline" disabled={loading} onClick={props.onCancel}>
            {translate('取消')}
          </Button>
          <Button theme="primary" loading={loading} onClick={onConfirm}>
            {translate('确定')}
          </Button>
        </>
      }
    >
      <div ref={boxes} className="code-dialog__boxes">
        {Array.from({ length }, (_, place) => (
          <Input
            key={place}
            ref={place === 0 ? firstBox : undefined}
            value={password[place] ?? ''}
            aria-label={translate('提取码第 {{place}} 位', { place: place + 1 })}
            autoComplete="off"
            // Disabled, it would lose the focus.
            readOnly={loading}
            // A change would leave out the same character typed again.
            onInput={event => type(place, event.currentTarget.value)}
            onFocus={event => event.target.select()}
            onKeyDown={eraseAt(place)}
            onEnter={onConfirm}
          />
        ))}
      </div>
    </ModalDialog>
  );
}
