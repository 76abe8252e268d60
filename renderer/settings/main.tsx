import { createRoot } from 'react-dom/client';
import { translate } from '../foundation/i18n/i18n';
import { followTheme } from '../foundation/page/followTheme';
import { ErrorBoundary } from '../kit';

const Settings = () => (
  <main>
    <h1>{translate('设置')}</h1>
    <p>{translate('当前模块正在建设中，稍后会在同一工作台视觉体系下开放。')}</p>
  </main>
);

followTheme();
createRoot(document.getElementById('root')!).render(
  <ErrorBoundary>
    <Settings />
  </ErrorBoundary>,
);
