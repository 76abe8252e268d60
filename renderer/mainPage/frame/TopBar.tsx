import type { ReactNode } from 'react';
import { ErrorBoundary, WordMark } from '../../kit';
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
      <ErrorBoundary small>{betaSlot}</ErrorBoundary>
    </div>
    <div className="top-bar__search">
      <ErrorBoundary small>{searchSlot}</ErrorBoundary>
    </div>
    <div className="top-bar__actions">
      <ErrorBoundary small>{actionsSlot}</ErrorBoundary>
    </div>
  </div>
);
