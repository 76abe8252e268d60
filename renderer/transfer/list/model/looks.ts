import type { TransferTaskSnapshot } from '../../../../common/transferTask';

/** What was there of a task at a moment, in milliseconds. */
interface Look {
  at: number;
  loadedBytes: number;
}

/** The last ones at each running task, the newest at the end. */
export type Looks = ReadonlyMap<string, readonly Look[]>;

/** On a slow line bytes go in leaps of some seconds. Over so many looks they even out. */
const mostLooks = 9;

/** Call it once a second, with what it answered last. The service's own downloads are asked for too seldom. */
export function lookAgain(
  lists: readonly (readonly TransferTaskSnapshot[])[],
  last: Looks,
  at = performance.now(),
): Looks {
  const looks = new Map<string, readonly Look[]>();
  for (const tasks of lists) {
    for (const { id, status, kind, loadedBytes } of tasks) {
      if (status !== 'running' || kind !== 'normal') continue;
      const before = last.get(id) ?? [];
      // One that has less than before has begun anew.
      const hasFallen = loadedBytes < (before.at(-1)?.loadedBytes ?? 0);
      looks.set(id, [...(hasFallen ? [] : before.slice(1 - mostLooks)), { at, loadedBytes }]);
    }
  }
  return looks;
}

/** In bytes per second; nothing while nothing moves. At the first look, what the engine tells. */
export function speedOf({ id, bytesPerSec }: TransferTaskSnapshot, looks: Looks): number | undefined {
  const [first, ...later] = looks.get(id) ?? [];
  const newest = later.at(-1);
  if (!first || !newest) return bytesPerSec || undefined;
  return ((newest.loadedBytes - first.loadedBytes) / (newest.at - first.at)) * 1000 || undefined;
}
