import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';
import { translate } from '../foundation/i18n/i18n';
import { followTheme } from '../foundation/page/followTheme';

function Settings() {
  const [section, setSection] = useState(new URLSearchParams(location.search).get('section'));
  useEffect(() => vdBridge.ipc.on(channels.settings.navigate, setSection), []);
  return (
    <main>
      <h1>{translate('设置')}</h1>
      <output>{section}</output>
    </main>
  );
}

followTheme();
createRoot(document.getElementById('root')!).render(<Settings />);
