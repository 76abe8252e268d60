import { useEffect } from 'react';
import { channels } from '../../bridge/channels';

/** Stands beside all that a page draws at first. A new version whose pages stay white doesn't get here, and goes again. */
export function StartProof() {
  useEffect(() => vdBridge.ipc.send(channels.autoUpdate.confirmStart), []);
  return null;
}
