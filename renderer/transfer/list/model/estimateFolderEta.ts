import type { TransferTaskSnapshot } from '../../../../common/transferTask';

/** How much of each folder was done a second ago, and its smoothed growth in a second. */
export interface FolderHistory {
  value: ReadonlyMap<string, number>;
  ema: ReadonlyMap<string, number>;
}

const newShare = 0.4;
/** A folder that grows by less in a second stands still. */
const slowest = 0.000001;

/** The seconds that running folders still take. Call it once a second, with what it answered last as history. */
export function estimateFolderEta(
  lists: readonly (readonly TransferTaskSnapshot[])[],
  history: FolderHistory,
): FolderHistory & { eta: ReadonlyMap<string, number> } {
  const value = new Map<string, number>();
  const ema = new Map<string, number>();
  const eta = new Map<string, number>();
  for (const tasks of lists) {
    for (const { id, isDir, status, loadedBytes, totalBytes } of tasks) {
      if (!isDir || status !== 'running' || totalBytes <= 0) continue;
      const progress = Math.min(1, Math.max(0, loadedBytes / totalBytes));
      value.set(id, progress);
      const before = history.value.get(id);
      if (before === undefined) continue;
      const rate = smoothed(history.ema.get(id), progress - before);
      if (rate === undefined || rate < slowest) continue;
      ema.set(id, rate);
      if (progress < 1) eta.set(id, (1 - progress) / rate);
    }
  }
  return { value, ema, eta };
}

function smoothed(rate: number | undefined, growth: number): number | undefined {
  if (growth > 0) return rate === undefined ? growth : rate * (1 - newShare) + growth * newShare;
  // A folder that has found more files falls back: that says nothing about its speed.
  return growth < 0 ? rate : rate && rate / 2;
}
