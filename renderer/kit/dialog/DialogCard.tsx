/*
 * Draws the card of a dialog: a header with title and cross, a body, and a footer with two
 * buttons. It keeps no state, and a click goes straight to the handler in the props. The props can
 * leave out or replace the cross and the footer, and both standard buttons pass through one
 * function that turns any permitted description of a button into something React can draw.
 */
import { isValidElement, type MouseEvent, type ReactElement, type ReactNode } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, type ButtonProps } from '../Button';
import { IconButton } from '../IconButton';
import { joinClasses } from '../joinClasses';
import './DialogCard.css';

/** A label, a finished element, the properties of a button, what makes one, or null for no button. */
export type DialogButton = string | ReactElement | ButtonProps | (() => ReactNode) | null;

export interface DialogCardProps {
  header?: ReactNode;
  /** `true` draws a cross, anything else itself, `false` nothing. */
  closeBtn?: ReactNode;
  /**
   * Wins over the children, which are drawn only when this is null or undefined.
   */
  body?: ReactNode;
  /** The element around the body. */
  bodyId?: string;
  children?: ReactNode;
  /** `true` draws the two buttons, anything else itself, `false` nothing. */
  footer?: ReactNode | (() => ReactNode);
  /**
   * Undefined gives the button with its standard caption, null gives none.
   */
  cancelBtn?: DialogButton;
  confirmBtn?: DialogButton;
  confirmLoading?: boolean;
  mode?: 'modal' | 'full-screen';
  onCloseBtnClick?: (event: MouseEvent) => void;
  onCancel?: (event: MouseEvent) => void;
  onConfirm?: (event: MouseEvent) => void;
}

const isButtonProps = (button: object): button is ButtonProps => !isValidElement(button);

/**
 * The defaults reach only a text or an object of properties. A finished element, or what a
 * function returns, is drawn as it is and so has to bring its own class and click handler.
 */
function drawButton(button: DialogButton, defaults: ButtonProps): ReactNode {
  if (button === null) return null;
  if (typeof button === 'function') return button();
  if (typeof button === 'string') return <Button {...defaults}>{button}</Button>;
  // The later spread wins: { theme: 'danger' } keeps the default class, caption and handler, but
  // an onClick of its own replaces onCancel or onConfirm.
  return isButtonProps(button) ? <Button {...defaults} {...button} /> : button;
}

export function DialogCard({ header = true, closeBtn = true, footer = true, ...props }: DialogCardProps) {
  const fullscreen = props.mode === 'full-screen';
  const part = (name: string) =>
    joinClasses(`lu-dialog__${name}`, fullscreen && `lu-dialog__${name}--fullscreen`);
  // 'Rename' gives a title, while true or an empty text leaves a bare row with the cross alone.
  // False and null remove the row, and the cross with it.
  const hasTitle = header !== true && Boolean(header);
  return (
    <div className={joinClasses('lu-dialog', 'lu-dialog--default', fullscreen && 'lu-dialog__fullscreen')}>
      {header !== false && header !== null && (hasTitle || closeBtn) && (
        <div className={joinClasses(part('header'), !hasTitle && 'lu-dialog__header--bare')}>
          {hasTitle && <h2 className="lu-dialog__title">{header}</h2>}
          {closeBtn === true ? (
            <IconButton
              className={part('close')}
              icon="close"
              label={translate('关闭')}
              onClick={props.onCloseBtnClick}
            />
          ) : (
            closeBtn && (
              <button type="button" className={part('close')} onClick={props.onCloseBtnClick}>
                {closeBtn}
              </button>
            )
          )}
        </div>
      )}
      <div
        id={props.bodyId}
        className={joinClasses(
          part('body'),
          fullscreen && !footer && 'lu-dialog__body--fullscreen--without-footer',
        )}
      >
        {props.body ?? props.children}
      </div>
      {footer && (
        <div className={part('footer')}>
          {footer === true ? <DefaultButtons {...props} /> : typeof footer === 'function' ? footer() : footer}
        </div>
      )}
    </div>
  );
}

/**
 * Default values stand in for undefined only, so a null gets through to drawButton and removes the
 * button.
 */
const DefaultButtons = ({
  cancelBtn = translate('取消'),
  confirmBtn = translate('确定'),
  confirmLoading,
  onCancel,
  onConfirm,
}: DialogCardProps) => (
  <>
    {drawButton(cancelBtn, {
      className: 'lu-dialog__cancel',
      variant: 'outline',
      children: translate('取消'),
      onClick: onCancel,
    })}
    {drawButton(confirmBtn, {
      className: 'lu-dialog__confirm',
      theme: 'primary',
      loading: confirmLoading,
      children: translate('确定'),
      onClick: onConfirm,
    })}
  </>
);
