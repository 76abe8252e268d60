import type { ButtonHTMLAttributes, Ref } from 'react';
import { disabledButtonProps } from './disabledButton';
import type { IconId } from './icons/icons';
import { KitIcon } from './icons/KitIcon';
import { joinClasses } from './joinClasses';
import { Tooltip } from './Tooltip';
import './IconButton.css';

interface IconButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  ref?: Ref<HTMLButtonElement>;
  icon: IconId;
  /** The accessible name, and the tip unless there is a shorter one. */
  label: string;
  tip?: string;
  /** For a button that switches something: whether it is on. */
  pressed?: boolean;
  size?: 'medium' | 'small';
}

export function IconButton(props: IconButtonProps) {
  const { icon, label, tip = label, pressed, size, disabled, className, ...rest } = props;
  return (
    <Tooltip text={tip}>
      <button
        type="button"
        {...rest}
        {...(disabled && disabledButtonProps)}
        className={joinClasses('lu-icon-button', size === 'small' && 'lu-icon-button--small', className)}
        aria-label={label}
        aria-pressed={pressed}
      >
        <KitIcon id={icon} size={size === 'small' ? 16 : 18} />
      </button>
    </Tooltip>
  );
}
