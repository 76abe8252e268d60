import type { ReactNode } from 'react';
import { ErrorBoundary } from '../../kit';
import './ShellLayout.css';

interface ShellLayoutProps {
  titleSlot: ReactNode;
  iconSidebarSlot: ReactNode;
  contentSlot: ReactNode;
}

/** The title across the top; below it the side bar and, moored to it, the sheet with the page. */
export const ShellLayout = ({ titleSlot, iconSidebarSlot, contentSlot }: ShellLayoutProps) => (
  <div className="shell">
    <header className="shell__title">{titleSlot}</header>
    <div className="shell__body">
      <ErrorBoundary small>{iconSidebarSlot}</ErrorBoundary>
      <main className="shell__main">
        <ErrorBoundary>{contentSlot}</ErrorBoundary>
      </main>
    </div>
  </div>
);
