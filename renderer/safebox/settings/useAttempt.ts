import { useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { createLogger } from '../../foundation/log';

const log = createLogger('PrivacySettings');

/** What a dialog asks of the service at its main button, and why that didn't work. */
export function useAttempt() {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  return {
    busy,
    error,
    setError,
    /** `act` may answer why it was declined. The second text is for a failure without words. */
    attempt: async (act: () => Promise<unknown>, failureText: string) => {
      setBusy(true);
      setError('');
      try {
        const refusal = await act();
        if (typeof refusal === 'string') setError(refusal);
      } catch (failure) {
        log.error(`[PrivacySettings] ${failureText}:`, failure);
        setError(messageOf(failure) || failureText);
      } finally {
        setBusy(false);
      }
    },
  };
}
