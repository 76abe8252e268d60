import { createRoot } from 'react-dom/client';
import { followTheme } from '../foundation/page/followTheme';
import { ErrorBoundary } from '../kit';
import { NetworkDiagPage } from './NetworkDiagPage';

followTheme();
createRoot(document.getElementById('root')!).render(
  <ErrorBoundary>
    <NetworkDiagPage />
  </ErrorBoundary>,
);
