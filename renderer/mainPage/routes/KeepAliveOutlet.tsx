import { type ReactNode, useRef } from 'react';
import { useLocation, useOutlet } from 'react-router';
import { ActivePageContext } from '../../foundation/page/activePage';
import { ErrorBoundary } from '../../kit';
import './KeepAliveOutlet.css';

/** Pages that keep their state and scroll position while others are shown. */
const keepAliveRoutes: ReadonlySet<string> = new Set(['/']);

/** Shows the page of the route. A page that loads on demand leaves its place empty until it is there. */
export function KeepAliveOutlet() {
  const { pathname } = useLocation();
  const page = useOutlet();
  const kept = useRef(new Map<string, ReactNode>()).current;
  const isKept = keepAliveRoutes.has(pathname);
  if (isKept) kept.set(pathname, page);
  return (
    <>
      {Array.from(kept, ([path, element]) => (
        <div key={path} className="page-place" hidden={path !== pathname}>
          <Page isActive={path === pathname}>{element}</Page>
        </div>
      ))}
      {!isKept && (
        <div key={`shown ${pathname}`} className="page-place">
          <Page isActive>{page}</Page>
        </div>
      )}
    </>
  );
}

const Page = ({ isActive, children }: { isActive: boolean; children: ReactNode }) => (
  <ActivePageContext value={isActive}>
    <ErrorBoundary>{children}</ErrorBoundary>
  </ActivePageContext>
);
