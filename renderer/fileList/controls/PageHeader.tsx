import type { ReactNode } from 'react';
import './PageHeader.css';

interface PageHeaderProps {
  /** Above the other two. */
  metaSlot?: ReactNode;
  titleSlot: ReactNode;
  /** For screen readers, where the title shows no heading. */
  name?: string;
  actionsSlot?: ReactNode;
}

export const PageHeader = ({ metaSlot, titleSlot, name, actionsSlot }: PageHeaderProps) => (
  <header className="page-header">
    {name && <h1 className="vd-unseen">{name}</h1>}
    {metaSlot && <div className="page-header__row">{metaSlot}</div>}
    <div className="page-header__row">
      <div className="page-header__title">{titleSlot}</div>
      {actionsSlot}
    </div>
  </header>
);
