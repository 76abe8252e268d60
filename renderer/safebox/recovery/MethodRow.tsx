import type { ReactNode } from 'react';
import { KitIcon } from '../../kit';
import './MethodRow.css';

interface MethodRowProps {
  title: string;
  description: string;
  /** Beside the title, such as that it is set. */
  tag?: ReactNode;
  autoFocus?: boolean;
  disabled?: boolean;
  onClick: () => void;
}

/** A way to prove to be the owner, among others. */
export const MethodRow = ({ title, description, tag, ...button }: MethodRowProps) => (
  <button type="button" className="safe-method" {...button}>
    <span className="safe-method__title">
      {title}
      {tag}
    </span>
    <span className="safe-method__text">{description}</span>
    <KitIcon id="chevron-right" size={16} />
  </button>
);
