import type { ButtonHTMLAttributes, Ref } from 'react';
import { disabledButtonProps } from './disabledButton';
import type { IconId } from './icons/icons';
import { KitIcon } from './icons/KitIcon';
import { joinClasses } from './joinClasses';
import { LoadingRing } from './Loading';
import './Button.css';

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  ref?: Ref<HTMLButtonElement>;
  /** "lamp" is for memberships alone. */
  theme?: 'default' | 'primary' | 'danger' | 'lamp';
  variant?: 'base' | 'outline' | 'text';
  size?: 'medium' | 'small';
  icon?: IconId;
  loading?: boolean;
  block?: boolean;
  /** For a button that opens a menu: whether it is open. Such a button shows an arrow. */
  menuOpen?: boolean;
}

export function Button({
  theme = 'default',
  variant = 'base',
  size = 'medium',
  icon,
  loading = false,
  block = false,
  menuOpen,
  disabled = false,
  className,
  children,
  ...rest
}: ButtonProps) {
  const opensMenu = menuOpen !== undefined;
  return (
    <button
      type="button"
      {...rest}
      {...((disabled || loading) && disabledButtonProps)}
      {...(loading && { 'aria-busy': true, tabIndex: undefined })}
      {...(opensMenu && { 'aria-haspopup': 'menu', 'aria-expanded': menuOpen })}
      className={joinClasses(
        'lu-button',
        theme !== 'default' && `lu-button--${theme}`,
        variant !== 'base' && `lu-button--${variant}`,
        (icon || loading) && 'lu-button--with-icon',
        opensMenu && 'lu-button--opens',
        size === 'small' && 'lu-button--small',
        block && 'lu-button--block',
        className,
      )}
    >
      {loading ? <LoadingRing size={16} /> : icon && <KitIcon id={icon} size={16} />}
      {children && <span className="lu-button__text">{children}</span>}
      {opensMenu && <KitIcon id="chevron-down" size={16} />}
    </button>
  );
}
