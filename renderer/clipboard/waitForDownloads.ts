import type { AppStore } from '../foundation/store/appState';
import type { StartedDownload } from './downloadItemsToLocal';

/** Whether all of these downloads come to their end. One that fails, is canceled or leaves the list never will. */
export function waitForDownloads(
  { getState, subscribe }: Pick<AppStore, 'getState' | 'subscribe'>,
  started: readonly StartedDownload[],
): Promise<boolean> {
  const left = new Set(started.map(({ taskId }) => taskId));
  return new Promise(resolve => {
    let seen: unknown;
    const look = () => {
      const { downloads } = getState().transfer;
      if (downloads === seen) return;
      seen = downloads;
      const statuses = new Map(downloads.map(({ id, status }) => [id, status]));
      for (const id of left) if (statuses.get(id) === 'completed') left.delete(id);
      const isLost = Array.from(left, id => statuses.get(id)).some(
        status => !status || status === 'failed' || status === 'canceled',
      );
      if (left.size && !isLost) return;
      stop();
      resolve(!isLost);
    };
    const stop = subscribe(look);
    look();
  });
}
