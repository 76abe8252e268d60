import { createRoot } from 'react-dom/client';
import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';

function Login() {
  const signIn = () =>
    vdBridge.ipc.send(channels.auth.loginComplete, { uid: '700001', uidKey: crypto.randomUUID() });
  return (
    <main>
      <h1>Harbel</h1>
      <button type="button" onClick={signIn}>
        登录
      </button>
    </main>
  );
}

createRoot(document.getElementById('root')!).render(<Login />);
