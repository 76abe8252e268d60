import { type ReactNode, useId } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button } from '../Button';
import { Form } from '../Form';
import { Steps } from '../Steps';
import { ModalDialog } from './ModalDialog';

export interface FormDialogProps {
  title: string;
  /** What the dialog leads through, and which of it is being done. */
  steps?: { items: string[]; current: number };
  error?: string;
  /** While it is done, the dialog can't be left. */
  busy?: boolean;
  confirmText?: string;
  canConfirm?: boolean;
  danger?: boolean;
  cancelText?: string;
  /** Where that button leads, when it doesn't close the dialog. */
  onCancel?: () => void;
  /** In place of both buttons. */
  footer?: ReactNode;
  onConfirm: () => void;
  onClose: () => void;
  children?: ReactNode;
}

/** A dialog with fields. */
export function FormDialog({ busy = false, canConfirm = true, ...props }: FormDialogProps) {
  const form = useId();
  return (
    <ModalDialog
      open
      title={props.title}
      width={440}
      showClose={!busy}
      closeOnEsc={!busy}
      closeOnBackdrop={!busy}
      onClose={props.onClose}
      footer={
        props.footer ?? (
          <>
            <Button variant="outline" disabled={busy} onClick={props.onCancel ?? props.onClose}>
              {props.cancelText ?? translate('取消')}
            </Button>
            <Button
              type="submit"
              form={form}
              theme={props.danger ? 'danger' : 'primary'}
              loading={busy}
              disabled={!canConfirm}
            >
              {props.confirmText ?? translate('确定')}
            </Button>
          </>
        )
      }
    >
      <Form id={form} error={props.error} onSubmit={props.onConfirm}>
        {props.steps && <Steps {...props.steps} />}
        {props.children}
      </Form>
    </ModalDialog>
  );
}
