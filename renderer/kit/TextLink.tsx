import type { ButtonHTMLAttributes } from 'react';
import { joinClasses } from './joinClasses';
import './TextLink.css';

/** Words of a sentence that lead somewhere. */
export const TextLink = ({ className, ...rest }: ButtonHTMLAttributes<HTMLButtonElement>) => (
  <button type="button" {...rest} className={joinClasses('lu-text-link', className)} />
);
