import { useEffect, useState } from 'react';
import { useStore } from 'react-redux';
import type { AppState } from '../../foundation/store/appState';

/** In milliseconds. */
const interval = 250;

/** All tasks as they are a few times a second: to draw every file of a large folder would halve its speed. */
export function useTransferLists() {
  const store = useStore<AppState>();
  const [lists, setLists] = useState(() => store.getState().transfer);
  useEffect(() => {
    const timer = setInterval(() => setLists(store.getState().transfer), interval);
    return () => clearInterval(timer);
  }, [store]);
  return lists;
}
