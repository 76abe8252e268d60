import '../../resources/look/tokens.css';
import '../../resources/look/base.css';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import '../../bridge/page/globals';
import { ErrorBoundary } from '../kit/ErrorBoundary';
import { NotificationStack } from './NotificationStack';

// The host hands over the first card as soon as the page has loaded: by then it must listen.
flushSync(() =>
  createRoot(document.getElementById('root')!).render(
    <ErrorBoundary small>
      <NotificationStack />
    </ErrorBoundary>,
  ),
);
