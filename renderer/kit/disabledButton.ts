import type { ButtonHTMLAttributes, MouseEvent } from 'react';

const swallow = (event: MouseEvent) => {
  event.preventDefault();
  event.stopPropagation();
};

/**
 * What makes a button of the kit disabled. The attribute `disabled` would also stop the pointer events that show
 * the tip, which says why.
 */
export const disabledButtonProps: ButtonHTMLAttributes<HTMLButtonElement> = {
  'aria-disabled': true,
  tabIndex: -1,
  onClick: swallow,
  onDoubleClick: swallow,
};
