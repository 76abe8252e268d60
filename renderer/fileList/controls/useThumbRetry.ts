import { useEffect, useState } from 'react';

const delays = [2000, 6000];

/** Loads a picture that failed again, twice and ever later. A new address starts anew. */
export function useThumbRetry(src: string) {
  const fresh = { src, retryKey: 0, state: 'shown' as 'shown' | 'waiting' | 'failed' };
  const [last, setLast] = useState(fresh);
  const { retryKey, state } = last.src === src ? last : fresh;

  useEffect(() => {
    if (state !== 'waiting') return;
    const timer = setTimeout(setLast, delays[retryKey], { src, retryKey: retryKey + 1, state: 'shown' });
    return () => clearTimeout(timer);
  }, [src, retryKey, state]);

  const onError = () => {
    if (state === 'shown') setLast({ src, retryKey, state: retryKey < delays.length ? 'waiting' : 'failed' });
  };
  return { retryKey, isShown: state === 'shown', onError };
}
