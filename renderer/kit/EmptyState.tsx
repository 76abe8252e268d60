import { type ReactNode, useRef } from 'react';
import { EmptyStateIcon } from './drawings/harbour';
import { useFreeFocus } from './useFreeFocus';
import './EmptyState.css';

interface EmptyStateProps {
  picture?: ReactNode;
  /** What is so. */
  title?: string;
  /** It is all that there is of a page, and the title is the page's name. */
  isPage?: boolean;
  /** What to do. */
  hint?: string;
  action?: ReactNode;
}

export function EmptyState({ picture = <EmptyStateIcon />, title, isPage, hint, action }: EmptyStateProps) {
  const text = useRef<HTMLDivElement>(null);
  useFreeFocus(text);
  const Title = isPage ? 'h1' : 'div';
  return (
    <div className="lu-empty">
      {picture}
      <div ref={text} className="lu-empty__text" tabIndex={-1}>
        {title && <Title className="lu-empty__title">{title}</Title>}
        {hint && <div className="lu-empty__hint">{hint}</div>}
      </div>
      {action && <div className="lu-empty__action">{action}</div>}
    </div>
  );
}
