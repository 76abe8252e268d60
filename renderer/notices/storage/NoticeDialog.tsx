import { type ReactNode, useRef } from 'react';
import { Button, EmptyStateIcon, KitIcon, ModalDialog } from '../../kit';
import './NoticeDialog.css';

interface NoticeAction {
  label: string;
  onClick: () => void;
}

export interface Notice {
  title: string;
  content: ReactNode;
  /** Something is about to be lost, or already out of reach. */
  danger?: boolean;
  hasPicture?: boolean;
  /** Otherwise there is no way past it. */
  closable?: boolean;
  main: NoticeAction;
  other?: NoticeAction;
  /** Below the buttons. */
  footnote?: ReactNode;
}

interface NoticeDialogProps {
  notice: Notice;
  /** It has come by itself: the next key may have been meant for the page, and presses no button. */
  isUnasked?: boolean;
  onClose: () => void;
}

/** What an account is told in the middle of the window, with the way out. */
export function NoticeDialog({ notice, isUnasked, onClose }: NoticeDialogProps) {
  const { title, content, danger, hasPicture, closable = true, main, other, footnote } = notice;
  const mainButton = useRef<HTMLButtonElement>(null);
  const text = useRef<HTMLDivElement>(null);
  const closeOnly = closable ? {} : { closeOnEsc: false, closeOnBackdrop: false };
  return (
    <ModalDialog
      open
      isQuestion
      label={title}
      title={
        danger ? (
          <span className="notice-dialog__warning">
            <KitIcon id="error-circle" size={20} />
            {title}
          </span>
        ) : (
          title
        )
      }
      width={480}
      showClose={closable}
      {...closeOnly}
      initialFocus={isUnasked ? text : mainButton}
      onClose={onClose}
      footer={
        <>
          {other && (
            <Button variant="outline" onClick={other.onClick}>
              {other.label}
            </Button>
          )}
          <Button ref={mainButton} theme="primary" onClick={main.onClick}>
            {main.label}
          </Button>
          {footnote && <div className="notice-dialog__footnote">{footnote}</div>}
        </>
      }
    >
      {hasPicture && (
        <div className="notice-dialog__picture">
          <EmptyStateIcon />
        </div>
      )}
      <div ref={text} className="notice-dialog__content" tabIndex={-1}>
        {content}
      </div>
    </ModalDialog>
  );
}
