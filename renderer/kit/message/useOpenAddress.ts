import { useMemo } from 'react';
import { channels } from '../../../bridge/channels';
import { useAuth } from '../../foundation/account/useAuth';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { tellWaiting } from './feedbackToast';
import { openInBrowser } from './openInBrowser';

/** Shows web pages outside the client's own. */
export function useOpenAddress() {
  const { shell, ipc } = usePlatform();
  const { buildAuthJumpUrl } = useAuth();
  return useMemo(() => {
    const inBrowser = async (address: string, notice?: string) => {
      if (shell) await openInBrowser(() => shell.openExternal(address), notice);
      else window.open(address, '_blank', 'noopener,noreferrer');
    };
    return {
      /** The notice is for when there is no browser. */
      inBrowser,
      /** In the system browser, with the person signed in there. */
      signedIn: async (address: string) => inBrowser(await tellWaiting(buildAuthJumpUrl(address))),
      inWebWindow: (url: string, title: string) =>
        ipc.invoke(channels.window.openWebWindow, { url, title }).catch(() => inBrowser(url)),
    };
  }, [shell, ipc, buildAuthJumpUrl]);
}
