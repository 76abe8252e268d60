import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';

function Settings() {
  const [section, setSection] = useState(new URLSearchParams(location.search).get('section'));
  useEffect(() => vdBridge.ipc.on(channels.settings.navigate, setSection), []);
  return (
    <main>
      <h1>设置</h1>
      <output>{section}</output>
    </main>
  );
}

createRoot(document.getElementById('root')!).render(<Settings />);
