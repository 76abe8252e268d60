import { useEffect, useRef, useState } from 'react';
import '../../../bridge/page/globals';
import { giveUpAfter } from '../../../common/limit';

/** As long as the service has for its other answers. */
const patienceMs = 15_000;
/** A page with a code to scan may go on loading until somebody has scanned it. */
const lookMs = 2000;

/**
 * A frame tells its page of every load, and never whether it went well: the host does. Nobody tells of an answer that
 * doesn't come, so a late page counts as failed until it is there: its frame stays, hidden.
 */
export function useFrameLoad() {
  const frame = useRef<HTMLIFrameElement>(null);
  const [state, setState] = useState<'loading' | 'late' | 'shown' | 'failed'>('loading');
  const [attempt, setAttempt] = useState(0);
  useEffect(() => vdBridge.window.on('frame-failed', () => setState('failed')), []);
  const isAwaited = state === 'loading' || state === 'late';
  // Only the empty document of a frame can be read. A page that has begun to come is shown as far as it is there.
  useEffect(() => {
    if (!isAwaited) return;
    const look = setInterval(() => frame.current?.contentDocument === null && setState('shown'), lookMs);
    return () => clearInterval(look);
  }, [isAwaited]);
  useEffect(() => {
    if (state !== 'loading') return;
    return giveUpAfter(patienceMs, () => setState(frame.current?.contentDocument ? 'late' : 'shown'));
  }, [state]);
  return {
    frame,
    state: state === 'late' ? 'failed' : state,
    /** The key of the frame: each attempt has one of its own. */
    attempt,
    // The browser's page about a failure loads, too, and may say so after the host.
    onLoad: () => setState(now => (now === 'failed' ? now : 'shown')),
    retry() {
      setState('loading');
      setAttempt(attempt + 1);
    },
  };
}
