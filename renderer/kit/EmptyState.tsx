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
  /** It stands in the place of a list's rows. As one of them, it leaves the keys to the page in screen readers, too. */
  isRow?: boolean;
  /** What to do. */
  hint?: string;
  action?: ReactNode;
}

export function EmptyState({
  picture = <EmptyStateIcon />,
  title,
  isPage,
  isRow,
  hint,
  action,
}: EmptyStateProps) {
  const text = useRef<HTMLDivElement>(null);
  useFreeFocus(text);
  const Title = isPage ? 'h1' : 'div';
  return (
    <div className="lu-empty" role={isRow ? 'grid' : undefined}>
      {picture}
      <div ref={text} className="lu-empty__text" tabIndex={-1} role={isRow ? 'row' : undefined}>
        <div role={isRow ? 'gridcell' : undefined}>
          {title && <Title className="lu-empty__title">{title}</Title>}
          {hint && <div className="lu-empty__hint">{hint}</div>}
        </div>
      </div>
      {action && <div className="lu-empty__action">{action}</div>}
    </div>
  );
}
