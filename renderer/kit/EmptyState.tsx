import type { ReactNode } from 'react';
import { EmptyStateIcon } from './drawings/harbour';
import './EmptyState.css';

interface EmptyStateProps {
  picture?: ReactNode;
  /** What is so. */
  title?: string;
  /** What to do. */
  hint?: string;
  action?: ReactNode;
}

export const EmptyState = ({ picture = <EmptyStateIcon />, title, hint, action }: EmptyStateProps) => (
  <div className="lu-empty">
    {picture}
    {title && <div className="lu-empty__title">{title}</div>}
    {hint && <div className="lu-empty__hint">{hint}</div>}
    {action && <div className="lu-empty__action">{action}</div>}
  </div>
);
