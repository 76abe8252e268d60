import { useEffect, useEffectEvent, useState } from 'react';
import { messageOf } from '../../foundation/errors';

type Loaded<Value> =
  { state: 'loading' } | { state: 'failed'; error: string } | { state: 'shown'; value: Value };

/** What a dialog shows of the service, from its opening on. */
export function useLoaded<Value>(read: () => Promise<Value | undefined>, failureText: string) {
  const [loaded, setLoaded] = useState<Loaded<Value>>({ state: 'loading' });
  const load = async () => {
    setLoaded({ state: 'loading' });
    try {
      setLoaded({ state: 'shown', value: (await read())! });
    } catch (error) {
      setLoaded({ state: 'failed', error: messageOf(error) || failureText });
    }
  };
  const start = useEffectEvent(() => void load());
  useEffect(() => start(), []);
  return { loaded, load };
}
