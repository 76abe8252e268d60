import type { ReactNode } from 'react';
import './PageHeader.css';

interface PageHeaderProps {
  /** Above the other two. */
  metaSlot?: ReactNode;
  titleSlot: ReactNode;
  actionsSlot?: ReactNode;
}

export const PageHeader = ({ metaSlot, titleSlot, actionsSlot }: PageHeaderProps) => (
  <header className="page-header">
    {metaSlot && <div className="page-header__row">{metaSlot}</div>}
    <div className="page-header__row">
      <div className="page-header__title">{titleSlot}</div>
      {actionsSlot}
    </div>
  </header>
);
