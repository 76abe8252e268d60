import type { DownloadItem } from '../../drive/services/DiskDownloadService';
import type { ScheduledDownload } from './records';

/** The same items, whatever their order. */
export const selectionKeyOf = (items: readonly DownloadItem[]): string =>
  JSON.stringify(items.map(({ parentKey, key, isDir }) => JSON.stringify([parentKey, key, isDir])).sort());

/** While the first link of a selection is looked up, nobody can ask for the same one again. */
export class PendingSelections {
  private readonly held = new Map<string, ScheduledDownload>();

  has(items: readonly DownloadItem[]): boolean {
    return this.held.has(selectionKeyOf(items));
  }

  /** False when another task holds it. */
  reserve(task: ScheduledDownload): boolean {
    const { selectionKey } = task;
    if (selectionKey === undefined) return true;
    if (this.held.has(selectionKey)) return false;
    this.held.set(selectionKey, task);
    return true;
  }

  /** Ends the wait for the first link. `isReady` says whether there is one; without it, nobody will know. */
  settle(task: ScheduledDownload, isReady?: boolean): void {
    const { selectionKey, onInitialLink } = task;
    if (selectionKey !== undefined && this.held.get(selectionKey) === task) this.held.delete(selectionKey);
    task.onInitialLink = undefined;
    onInitialLink?.(isReady);
  }
}
