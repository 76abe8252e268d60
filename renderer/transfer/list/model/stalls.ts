import type { TransferTaskSnapshot } from '../../../../common/transferTask';

interface Stall {
  loadedBytes: number;
  /** How many looks in a row have found nothing new. */
  looks: number;
}

export type Stalls = ReadonlyMap<string, Stall>;

/** Uploads and offline downloads report no bytes for a while without standing still. */
const canStall = ({ status, isDir, direction, kind }: TransferTaskSnapshot) =>
  status === 'running' && !isDir && direction === 'download' && kind === 'normal';

/** How long running downloads have brought nothing. Call it once a second, with what it answered last. */
export function followStalls(downloads: readonly TransferTaskSnapshot[], last: Stalls): Stalls {
  const stalls = new Map<string, Stall>();
  for (const task of downloads) {
    if (!canStall(task)) continue;
    const { id, loadedBytes } = task;
    const before = last.get(id);
    const hasGrown = !before || loadedBytes > before.loadedBytes;
    stalls.set(id, { loadedBytes, looks: hasGrown ? 0 : before.looks + 1 });
  }
  return stalls;
}

export const stalledIds = (stalls: Stalls): ReadonlySet<string> =>
  new Set([...stalls].filter(([, { looks }]) => looks >= 4).map(([id]) => id));
