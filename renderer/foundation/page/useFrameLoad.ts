import { useEffect, useState } from 'react';
import '../../../bridge/page/globals';

/** A frame tells its page of every load, and never whether it went well: the host does. */
export function useFrameLoad() {
  const [state, setState] = useState<'loading' | 'shown' | 'failed'>('loading');
  useEffect(() => vdBridge.window.on('frame-failed', () => setState('failed')), []);
  return {
    state,
    // The browser's page about a failure loads, too, and may say so after the host.
    onLoad: () => setState(now => (now === 'failed' ? now : 'shown')),
    retry: () => setState('loading'),
  };
}
