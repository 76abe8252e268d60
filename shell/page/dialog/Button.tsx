import type { ComponentProps } from 'react';

interface ButtonProps extends ComponentProps<'button'> {
  look?: 'main' | 'danger' | 'outline' | 'plain';
}

export function Button({ look = 'outline', ...rest }: ButtonProps) {
  return <button type="button" className={`button button--${look}`} {...rest} />;
}
