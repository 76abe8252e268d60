import { type ReactNode, useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button } from '../Button';
import type { IconId } from '../icons/icons';
import { KitIcon } from '../icons/KitIcon';
import { joinClasses } from '../joinClasses';
import { ModalDialog } from './ModalDialog';
import './ConfirmDialog.css';

interface ConfirmDialogProps {
  open: boolean;
  title: ReactNode;
  /** What the dialog is, when the title isn't a text. */
  label?: string;
  content: ReactNode;
  /** A softer line below the content. */
  detail?: ReactNode;
  icon?: IconId;
  /** Something is lost for good: the main button warns, and the focus starts on the other one. */
  danger?: boolean;
  okText?: string;
  cancelText?: string;
  /** While it is done, the dialog can't be left. */
  busy?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
}

export function ConfirmDialog({
  open,
  title,
  label,
  content,
  detail,
  icon,
  danger = false,
  busy = false,
  ...props
}: ConfirmDialogProps) {
  const first = useRef<HTMLButtonElement>(null);
  return (
    <ModalDialog
      isQuestion
      open={open}
      title={title}
      label={label}
      showClose={!busy}
      closeOnEsc={!busy}
      closeOnBackdrop={!busy}
      onClose={props.onCancel}
      initialFocus={first}
      footer={
        <>
          <Button ref={danger ? first : undefined} variant="outline" disabled={busy} onClick={props.onCancel}>
            {props.cancelText ?? translate('取消')}
          </Button>
          <Button
            ref={danger ? undefined : first}
            theme={danger ? 'danger' : 'primary'}
            loading={busy}
            onClick={props.onConfirm}
          >
            {props.okText ?? translate('确定')}
          </Button>
        </>
      }
    >
      <div
        className={joinClasses(
          'lu-confirm',
          danger && 'lu-confirm--danger',
          Boolean(detail) && 'lu-confirm--with-detail',
        )}
      >
        {icon && <KitIcon className="lu-confirm__icon" id={icon} size="large" />}
        <div className="lu-confirm__text">
          <div className="lu-confirm__content">{content}</div>
          {detail && <div className="lu-confirm__detail">{detail}</div>}
        </div>
      </div>
    </ModalDialog>
  );
}
