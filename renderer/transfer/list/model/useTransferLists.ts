import { useEffect, useState } from 'react';
import { useStore } from 'react-redux';
import type { AppState } from '../../../foundation/store/appState';

/** In milliseconds. */
const interval = 250;

/**
 * All tasks as they are a few times a second: to draw every file of a large folder would halve its speed. After a pause
 * a change shows at once, so that a click is answered.
 */
export function useTransferLists() {
  const store = useStore<AppState>();
  const [lists, setLists] = useState(() => store.getState().transfer);
  useEffect(() => {
    let shown: AppState['transfer'] | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = () => {
      timer = undefined;
      const { transfer } = store.getState();
      if (transfer === shown) return;
      shown = transfer;
      setLists(transfer);
      timer = setTimeout(show, interval);
    };
    const stopListening = store.subscribe(() => timer || show());
    show();
    return () => {
      stopListening();
      clearTimeout(timer);
    };
  }, [store]);
  return lists;
}
