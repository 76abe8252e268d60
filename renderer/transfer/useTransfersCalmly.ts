import { useEffect, useState } from 'react';
import { useStore } from 'react-redux';
import type { AppState } from '../foundation/store/appState';

/** In milliseconds. */
const interval = 250;

/**
 * What all tasks come to, a few times a second: to draw every file of a large folder would halve its speed. After a
 * pause a change shows at once, so that a click is answered.
 */
export function useTransfersCalmly<View extends object>(select: (state: AppState) => View): View {
  const store = useStore<AppState>();
  const [view, setView] = useState(() => select(store.getState()));
  useEffect(() => {
    let shown: AppState['transfer'] | undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = () => {
      timer = undefined;
      const state = store.getState();
      if (state.transfer === shown) return;
      shown = state.transfer;
      setView(select(state));
      timer = setTimeout(show, interval);
    };
    const stopListening = store.subscribe(() => {
      // Not amid a turn: old rows may have gone and those in their place not come yet.
      timer ??= setTimeout(show);
    });
    show();
    return () => {
      stopListening();
      clearTimeout(timer);
    };
  }, [store, select]);
  return view;
}
