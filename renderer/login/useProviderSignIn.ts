import { useEffect, useRef, useState } from 'react';
import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';
import type { SignInProvider } from '../../common/bridgeRecords';
import { createLogger } from '../foundation/log';
import { completionOf } from './completionOf';

const log = createLogger('LoginPage');

/** The host finds the credential and leads on to the main window; here the sign-in is over with the frame's word. */
export function useProviderSignIn() {
  const [provider, setProvider] = useState<SignInProvider>('tolvo');
  const [isSignedIn, setIsSignedIn] = useState(false);
  const shownProvider = useRef(provider);
  shownProvider.current = provider;

  useEffect(() => {
    const hear = (message: MessageEvent) => {
      const action = completionOf(message, vdBuild);
      if (!action) return;
      log.info('login success via postMessage:', action);
      setIsSignedIn(true);
      vdBridge.ipc.send(channels.auth.loginComplete, { method: shownProvider.current });
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, []);

  return { provider, setProvider, isSignedIn };
}
