import { createRoot } from 'react-dom/client';
import { followTheme } from '../foundation/page/followTheme';

followTheme();
createRoot(document.getElementById('root')!).render(
  <main>
    <h1>网络诊断</h1>
  </main>,
);
