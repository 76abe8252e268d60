import type { AppStore } from '../../foundation/store/appState';
import type { TransferPersistence } from './TransferPersistence';

/** Has the lists written when they change: looked at once for all changes of a turn. Answers its stop. */
export function bindTransferPersistence(
  store: AppStore,
  persistence: Pick<TransferPersistence, 'persistOnChange'>,
): () => void {
  let last = store.getState().transfer;
  let isScheduled = false;
  let isOver = false;
  const look = () => {
    isScheduled = false;
    const { transfer } = store.getState();
    if (isOver || transfer === last) return;
    persistence.persistOnChange(last, transfer);
    last = transfer;
  };
  const stop = store.subscribe(() => {
    if (isScheduled || store.getState().transfer === last) return;
    isScheduled = true;
    queueMicrotask(look);
  });
  return () => {
    isOver = true;
    stop();
  };
}
