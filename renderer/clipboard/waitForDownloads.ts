import type { AppStore } from '../foundation/store/appState';

/** Whether all of these downloads come to their end. One that fails, is canceled or leaves the list never will. */
export function waitForDownloads(
  { getState, subscribe }: Pick<AppStore, 'getState' | 'subscribe'>,
  taskIds: readonly string[],
): Promise<boolean> {
  const left = new Set(taskIds);
  /** The list shows a new download a moment after its start. */
  const listed = new Set<string>();
  return new Promise(resolve => {
    let seen: unknown;
    const look = () => {
      const { downloads } = getState().transfer;
      if (downloads === seen) return;
      seen = downloads;
      const statuses = new Map(downloads.map(({ id, status }) => [id, status]));
      for (const id of left) {
        if (statuses.has(id)) listed.add(id);
        if (statuses.get(id) === 'completed') left.delete(id);
      }
      const isLost = [...left].some(id => {
        const status = statuses.get(id);
        return status ? status === 'failed' || status === 'canceled' : listed.has(id);
      });
      if (left.size && !isLost) return;
      stop();
      resolve(!isLost);
    };
    const stop = subscribe(look);
    look();
  });
}
