import { channels } from '../../../bridge/channels';
import type { VdBridge } from '../../../bridge/page/vdBridge';
import type {
  DirectoryHead,
  DirectoryPage,
  DirectoryUpdate,
  SnapshotRequest,
} from '../../../common/directoryCache';
import type { DiskItem } from '../../../common/diskItem';

const { disk } = channels.cache;

/** The host takes five times as many, but then both sides would miss a frame. */
const appendSize = 100;
/** Files come in rows, and each write costs as much as many rows. */
const gatherMs = 100;

/**
 * The listings that the host keeps on this machine. Pages do without when it fails: then its answers are empty. A
 * write answers the folder's new revision, or false when the folder has changed since the one given.
 */
export class DiskLocalStore {
  private readonly gathered = new Map<string, DiskItem[]>();

  constructor(private readonly bridge: Pick<VdBridge['ipc'], 'invoke' | 'invokeSync'>) {}

  /** Whatever is asked sees all that was written before. */
  private get ipc() {
    this.writeGathered();
    return this.bridge;
  }

  async getSubDirsAsync(dirKey: string): Promise<DiskItem[]> {
    return (await attempt(() => this.ipc.invoke(disk.getSubDirsAsync, dirKey))) ?? [];
  }

  /** Holds up the page until the rows are there: they can be shown at once. */
  getItemsHead(dirKey: string, wantThumbs: boolean): DirectoryHead | null {
    try {
      return this.ipc.invokeSync(disk.getItemsHead, dirKey, wantThumbs) ?? null;
    } catch {
      return null;
    }
  }

  async getItemsPageAsync(
    dirKey: string,
    cursor: number,
    count: number,
    revision: number,
  ): Promise<DirectoryPage | null> {
    const page = await attempt(() =>
      this.ipc.invoke(disk.getItemsPageAsync, [dirKey, cursor, count, revision]),
    );
    return page ?? null;
  }

  async getRevision(dirKey: string): Promise<number | undefined> {
    const revision = await attempt(() => this.ipc.invoke(disk.getRevisionAsync, dirKey));
    return typeof revision === 'number' ? revision : undefined;
  }

  /** Hands over a whole listing; readers see the old one until the last part has arrived. */
  async replaceItems(
    dirKey: string,
    items: DiskItem[],
    revision: number,
  ): Promise<number | false | undefined> {
    const token = await this.replaceStep({ action: 'begin', dirKey, revision });
    if (typeof token !== 'string') return token === false ? false : undefined;
    let answer: unknown = true;
    for (let from = 0; from < items.length && answer === true; from += appendSize) {
      const part = items.slice(from, from + appendSize);
      answer = await this.replaceStep({ action: 'append', token, items: part });
    }
    if (answer === true) answer = await this.replaceStep({ action: 'publish', token });
    if (typeof answer === 'number') return answer;
    void this.replaceStep({ action: 'discard', token });
    return answer === false ? false : undefined;
  }

  async applyUpdate(
    dirKey: string,
    revision: number,
    update: DirectoryUpdate,
  ): Promise<number | false | undefined> {
    return attempt(() => this.ipc.invoke(disk.applyUpdateAsync, [dirKey, revision, update]));
  }

  upsertItems(dirKey: string, items: DiskItem[]): void {
    if (!this.gathered.size) setTimeout(() => this.writeGathered(), gatherMs);
    this.gathered.set(dirKey, [...(this.gathered.get(dirKey) ?? []), ...items]);
  }

  deleteItems(dirKey: string, keys: string[]): void {
    void attempt(() => this.ipc.invoke(disk.deleteItemsAsync, [dirKey, keys]));
  }

  clearDir(dirKey: string): void {
    void attempt(() => this.ipc.invoke(disk.clearDirAsync, [dirKey]));
  }

  private writeGathered(): void {
    const written = [...this.gathered];
    this.gathered.clear();
    for (const args of written) void attempt(() => this.bridge.invoke(disk.upsertItemsAsync, args));
  }

  private replaceStep(step: SnapshotRequest) {
    return attempt(() => this.ipc.invoke(disk.replaceItemsAsync, step));
  }
}

async function attempt<Answer>(ask: () => Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await ask();
  } catch {
    return undefined;
  }
}
