import type { ReactNode } from 'react';
import { WordMark } from '../../kit';
import './TopBar.css';

interface TopBarProps {
  /** Beside the product's name. */
  betaSlot?: ReactNode;
  searchSlot?: ReactNode;
  actionsSlot: ReactNode;
}

export const TopBar = ({ betaSlot, searchSlot, actionsSlot }: TopBarProps) => (
  <div className="top-bar">
    <div className="top-bar__brand">
      <WordMark />
      {betaSlot}
    </div>
    <div className="top-bar__search">{searchSlot}</div>
    <div className="top-bar__actions">{actionsSlot}</div>
  </div>
);
