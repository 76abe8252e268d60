import { DiskError } from '../api/DiskError';
import type { DirSnapshot } from '../records';
import type { PendingLoad } from './PendingLoad';

export interface DirLoadRequest {
  dirKey: string;
  dirName: string;
  /** The listing must have its thumbnails. */
  getAbstractUrl: boolean;
  sort: DirSnapshot['sort'];
}

/**
 * One look for a folder's listing, with the load that waits for it, if there is one. Its answers count until something
 * raises the folder's generation.
 */
export class Attempt<Load extends PendingLoad | undefined = PendingLoad | undefined> {
  private readonly generation: number;

  constructor(
    readonly request: DirLoadRequest,
    private readonly dir: { generation: number },
    readonly load: Load,
  ) {
    this.generation = dir.generation;
  }

  get isCurrent(): boolean {
    return this.dir.generation === this.generation;
  }

  assertCurrent(): void {
    if (!this.isCurrent)
      throw new DiskError({ code: 'disk/list_invalidated', message: 'Directory load was superseded' });
  }
}
