import { useEffect, useEffectEvent, useState } from 'react';
import { failureText } from '../../foundation/network/failureText';
import { useRetries } from '../../foundation/network/useRetries';
import { useSafeBoxSetupStatus } from '../safeBoxState';
import { useSafeBox } from '../service/useSafeBox';

/** What the page knows of the account's safe box. It asks when it opens, and whenever that is forgotten. */
export function useBoxStatus() {
  const status = useSafeBoxSetupStatus();
  const { checkStatus } = useSafeBox();
  const [isAsking, setAsking] = useState(false);
  const [failure, setFailure] = useState<string>();

  const check = async () => {
    setAsking(true);
    try {
      await checkStatus.runOrThrow();
      setFailure(undefined);
    } catch (error) {
      setFailure(failureText(error));
    }
    setAsking(false);
  };
  const isUnknown = status === 'unknown';
  const ask = useEffectEvent(() => void check());
  // Somebody may have set the box up elsewhere, or paid.
  const askAgain = useEffectEvent(() => {
    if (!isUnknown && status !== 'ready') void check();
  });
  useEffect(() => askAgain(), []);
  useEffect(() => {
    if (isUnknown) ask();
  }, [isUnknown]);
  useRetries(isAsking ? 'other' : failure === undefined ? 'done' : 'failed', check);

  return { status, failure, check };
}
