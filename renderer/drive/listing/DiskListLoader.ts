import type { DirectoryHead } from '../../../common/directoryCache';
import type { DiskItem } from '../../../common/diskItem';
import { createLogger } from '../../foundation/log';
import type { DiskApi } from '../api/DiskApi';
import { toDiskItem } from '../api/toDiskItem';
import type { DirSnapshot } from '../records';
import { Attempt, type DirLoadRequest } from './Attempt';
import { type DirSnapshotCache, snapshotOf } from './DirSnapshotCache';
import type { DiskLocalStore } from './DiskLocalStore';
import type { ListingChanges } from './ListingCollector';
import { isOverflow, listWholeDir, pageSize, type WholeDir } from './listWholeDir';
import { type OnPartial, PendingLoad } from './PendingLoad';

const log = createLogger('DiskListLoader');

/** Small, so that the first rows are there soon. */
const firstPageSize = 100;
const localPageSize = 2000;
/** With more changes the host gets the whole listing anew, in parts that don't hold it up. */
const mostChanges = 500;
const extraAttempts = 2;
/** Changes come in rows; the folder is compared again when they are over. */
const pauseAfterChange = 2000;
const longestPause = 30_000;

/** The state of the folder that this machine holds. */
interface DirBaseline {
  /** The service's name for it. */
  version: string;
  /** The host's revision of its copy. */
  revision: number;
}

interface FullListing extends WholeDir {
  /** The host's revision before the listing was asked for; missing where the page has no cache. */
  revision: number | undefined;
}

/** What is known of a folder besides its listing. */
interface DirState {
  /** Raised by whatever makes the answers to earlier questions worthless. */
  generation: number;
  pending?: PendingLoad;
  /** A comparison with the service, or a write to the host, that nobody waits for. */
  background?: object;
  /** What this machine holds may be shown for a moment, but the service has to be asked. */
  isStale: boolean;
  /** The host's copy holds what the memory holds. */
  isMirrored: boolean;
  baseline?: DirBaseline;
}

export interface DiskListLoaderNeeds {
  api: Pick<DiskApi, 'listDirIncremental'>;
  localStore: DiskLocalStore;
  cache: DirSnapshotCache;
  /** A folder in memory was compared with the service's. */
  onCompared(snapshot: DirSnapshot): void;
  onCompareFailed(dirKey: string, error: unknown): void;
  /** Others have taken these out of their folder. */
  onVanished(items: DiskItem[]): void;
}

/**
 * Finds the listing of a folder: first the rows that this machine holds, then the service's.
 */
export class DiskListLoader {
  private readonly dirs = new Map<string, DirState>();

  constructor(private readonly needs: DiskListLoaderNeeds) {}

  /** Something has changed the folder, and nobody knows how: nobody may take the host's copy for its listing. */
  invalidateDir(dirKey: string): void {
    this.distrustDir(dirKey);
    this.dir(dirKey).isMirrored = false;
    this.needs.localStore.clearDir(dirKey);
  }

  /** The service has to be asked again. Until it answers, what is known here is all that can be shown. */
  distrustDir(dirKey: string): void {
    const dir = this.dir(dirKey);
    dir.generation += 1;
    dir.pending?.endRest();
    dir.pending = undefined;
    dir.background = undefined;
    dir.baseline = undefined;
    dir.isStale = true;
  }

  /** The folder is gone. */
  forgetDir(dirKey: string): void {
    this.invalidateDir(dirKey);
    this.needs.cache.remove(dirKey);
  }

  /** The user has changed the folder, and the listings here follow. What was asked before may not know it. */
  noteDirMutation(dirKey: string): void {
    this.dir(dirKey).baseline = undefined;
    this.dropAnswers(dirKey);
  }

  /** Whatever the service was asked so far is asked again. */
  dropAnswers(dirKey: string): void {
    const dir = this.dir(dirKey);
    if (dir.pending) this.distrustDir(dirKey);
    else if (dir.background) this.supersede(dir);
  }

  isLoading(dirKey: string): boolean {
    return this.dir(dirKey).pending !== undefined;
  }

  /** The listing in memory, when it is whole and may pass for the folder's. */
  getCachedSnapshot(dirKey: string): DirSnapshot | undefined {
    const { pending, isStale } = this.dir(dirKey);
    return pending || isStale ? undefined : this.heldSnapshot(dirKey);
  }

  /** The last whole listing that this machine knew. */
  heldSnapshot(dirKey: string): DirSnapshot | undefined {
    const snapshot = this.needs.cache.get(dirKey);
    return snapshot?.hasMore ? undefined : snapshot;
  }

  /** Answers with the folder's whole listing, and before that tells the rows that are there sooner. */
  load(request: DirLoadRequest, onPartial?: OnPartial): Promise<DirSnapshot> {
    return this.loadCurrent(request, onPartial ? [onPartial] : [], extraAttempts);
  }

  private loadCurrent(
    request: DirLoadRequest,
    followers: readonly OnPartial[],
    attemptsLeft: number,
  ): Promise<DirSnapshot> {
    const dir = this.dir(request.dirKey);
    if (dir.pending) {
      dir.pending.follow(followers, this.needs.cache.get(request.dirKey));
      return dir.pending.result;
    }
    if (dir.background) this.supersede(dir);
    const load = new PendingLoad();
    load.follow(followers);
    dir.pending = load;
    load.become(this.attempt(request, load, attemptsLeft));
    return load.result;
  }

  private async attempt(
    request: DirLoadRequest,
    load: PendingLoad,
    attemptsLeft: number,
  ): Promise<DirSnapshot> {
    const dir = this.dir(request.dirKey);
    const attempt = new Attempt(request, dir, load);
    try {
      const snapshot = await this.loadFresh(attempt);
      if (attempt.isCurrent) return snapshot;
    } catch (error) {
      if (attempt.isCurrent) {
        log.error('DiskListLoader.load failed', error);
        // Half a listing would pass for the folder.
        if (!this.heldSnapshot(request.dirKey)) this.needs.cache.remove(request.dirKey);
        throw error;
      }
    } finally {
      if (dir.pending === load) dir.pending = undefined;
    }
    // The folder has changed since.
    if (attemptsLeft === 0) await new Promise(resolve => setTimeout(resolve, pauseAfterChange));
    const cached = this.getCachedSnapshot(request.dirKey);
    if (cached) return cached;
    return this.loadCurrent(request, load.followers, Math.max(0, attemptsLeft - 1));
  }

  /** Runs up to the first rows without a pause: they are drawn with the click that asks for them. */
  private async loadFresh(attempt: Attempt<PendingLoad>): Promise<DirSnapshot> {
    const { request, load } = attempt;
    const { dirKey, getAbstractUrl } = request;
    const { localStore } = this.needs;
    const dir = this.dir(dirKey);
    const known = this.needs.cache.get(dirKey);
    if (known) load.show({ ...known, hasMore: true });
    let reading: Promise<unknown> | undefined;
    if (!this.heldSnapshot(dirKey)) {
      const head = localStore.getItemsHead(dirKey, false);
      // Rows without their pictures beat no rows.
      if (getAbstractUrl && !this.hasThumbs(dirKey, head)) dir.isStale = true;
      const rows = head ? this.readLocalItems(attempt, head) : undefined;
      reading = rows;
      const local = dir.isStale ? undefined : await rows;
      attempt.assertCurrent();
      if (local) {
        // Not before the rows are on screen.
        setTimeout(() => this.syncIncremental(request));
        return local;
      }
    }
    try {
      const full = await this.fetchWhenQuiet(attempt);
      return this.accept(request, full, extraAttempts);
    } catch (error) {
      // Then the rows of this machine are all there is.
      await reading;
      throw error;
    }
  }

  /** Asks the host only when the first rows don't tell: the page stands still meanwhile. */
  private hasThumbs(dirKey: string, head: DirectoryHead | null): boolean {
    if (!head) return false;
    if (head.items.some(item => item.thumbUrl)) return true;
    return head.nextCursor !== null && this.needs.localStore.getItemsHead(dirKey, true) !== null;
  }

  /** Brings the host's rows into memory and answers them, or nothing when they don't add up to a listing. */
  private async readLocalItems(
    attempt: Attempt<PendingLoad>,
    head: DirectoryHead,
  ): Promise<DirSnapshot | undefined> {
    const { request, load } = attempt;
    const { dirKey } = request;
    const { revision, total } = head;
    const dir = this.dir(dirKey);
    const items = [...head.items];
    // Counted page by page: all at once would take longer than a frame.
    const keys = new Set(items.map(item => item.key));
    let cursor = head.nextCursor;
    if (cursor !== null) this.showPart(load, { ...snapshotOf(request, head.items), total });
    while (cursor !== null) {
      const page = await this.needs.localStore.getItemsPageAsync(dirKey, cursor, localPageSize, revision);
      if (!page || page.revision !== revision || !attempt.isCurrent) return undefined;
      if (page.nextCursor !== null && page.nextCursor <= cursor) return undefined;
      for (const item of page.items) {
        items.push(item);
        keys.add(item.key);
      }
      cursor = page.nextCursor;
    }
    // The service may have been faster.
    if (dir.pending !== load || items.length !== total || keys.size !== total) return undefined;
    const snapshot = snapshotOf(request, items);
    this.needs.cache.set(dirKey, snapshot);
    dir.isMirrored = true;
    if (dir.baseline?.revision !== revision) dir.baseline = undefined;
    load.show({ ...snapshot, hasMore: dir.isStale });
    return snapshot;
  }

  /** Compares the listing in memory with the service's, unless that is being done. */
  async syncIncremental(request: DirLoadRequest, attemptsLeft = extraAttempts): Promise<void> {
    const dir = this.dir(request.dirKey);
    const shown = this.getCachedSnapshot(request.dirKey);
    if (!shown || dir.background) return;
    const attempt = new Attempt(request, dir, undefined);
    const job = (dir.background = {});
    try {
      const current =
        (await this.fetchIncremental(attempt)) ??
        this.accept(request, await this.fetchFull(attempt), attemptsLeft);
      this.needs.onCompared(current);
    } catch (error) {
      if (!attempt.isCurrent) return this.syncLater(request, attemptsLeft);
      log.error('[DiskListLoader] syncIncremental failed', error);
      this.needs.onCompareFailed(request.dirKey, error);
    } finally {
      if (dir.background === job) dir.background = undefined;
    }
  }

  private syncLater(request: DirLoadRequest, attemptsLeft: number): void {
    if (attemptsLeft === 0) return;
    setTimeout(() => this.syncIncremental(request, attemptsLeft - 1), pauseAfterChange);
  }

  /** Asks only for what has changed. Nothing when that isn't enough to know the folder. */
  private async fetchIncremental(attempt: Attempt): Promise<DirSnapshot | undefined> {
    const { request } = attempt;
    const { dirKey, dirName, getAbstractUrl } = request;
    const { api, localStore } = this.needs;
    const dir = this.dir(dirKey);
    if (!dir.baseline) return undefined;
    const { version, revision } = dir.baseline;

    const delta = await api.listDirIncremental({
      dirKey,
      dirName,
      localVersion: version,
      loadType: 0,
      count: pageSize,
      getAbstractUrl,
    });
    attempt.assertCurrent();
    if (delta.overflowFlag) return undefined;

    const upserts = delta.addItems.map(toDiskItem);
    const saved = upserts.length
      ? await localStore.applyUpdate(dirKey, revision, { action: 'delta', upserts, deletes: [] })
      : revision;
    attempt.assertCurrent();
    const shown = this.heldSnapshot(dirKey);
    if (typeof saved !== 'number' || !shown) return undefined;

    dir.baseline = { version: delta.serverVersion || version, revision: saved };
    if (!upserts.length) return shown;
    const keys = new Set(upserts.map(item => item.key));
    const snapshot = snapshotOf(request, [...upserts, ...shown.items.filter(item => !keys.has(item.key))]);
    this.needs.cache.set(dirKey, snapshot);
    return snapshot;
  }

  /** Others may change the folder for hours. Then it is asked for less and less often. */
  private async fetchWhenQuiet(attempt: Attempt<PendingLoad>): Promise<FullListing> {
    const { request, load } = attempt;
    for (let pause = pauseAfterChange; ; pause = Math.min(2 * pause, longestPause)) {
      try {
        return await this.fetchFull(attempt);
      } catch (error) {
        if (!isOverflow(error)) throw error;
        attempt.assertCurrent();
        const known = this.needs.cache.get(request.dirKey) ?? snapshotOf(request, []);
        load.show({ ...known, hasMore: true, isChanging: true });
        await load.rest(pause);
        attempt.assertCurrent();
      }
    }
  }

  /** What the user does with these rows shows at once, too. */
  private showPart(load: PendingLoad, part: DirSnapshot): void {
    const { cache } = this.needs;
    const known = cache.get(part.dirKey);
    // Rows come, and none goes until all are there.
    if (known && known.items.length >= part.items.length) return;
    const named = new Set(part.items.map(({ key }) => key));
    const rest = known?.items.filter(({ key }) => !named.has(key)) ?? [];
    const items = rest.length ? [...rest, ...part.items] : part.items;
    const shown = { ...part, items, hasMore: true, isChanging: load.isChanging };
    if (!known || known.hasMore) cache.set(part.dirKey, shown);
    load.show(shown);
  }

  private async fetchFull(attempt: Attempt): Promise<FullListing> {
    const { request, load } = attempt;
    const { dirKey, dirName, getAbstractUrl } = request;
    const { api, localStore } = this.needs;
    // Asked first: whatever changes the host's copy from now on, the listing may not know.
    const revision = localStore.getRevision(dirKey);
    const whole = await listWholeDir(api, {
      dirKey,
      dirName,
      getAbstractUrl,
      firstPageSize: load?.wantsRows ? firstPageSize : pageSize,
      onOverflow: ({ items }) => {
        attempt.assertCurrent();
        if (load) this.showPart(load, snapshotOf(request, items));
      },
      onPage: ({ listing, isLast }) => {
        attempt.assertCurrent();
        if (load?.wantsRows && !isLast) this.showPart(load, snapshotOf(request, [...listing.items]));
        return false;
      },
    });
    return { ...whole, revision: await revision };
  }

  /** The service's listing is the folder's. What is held already stays: the same list costs the screen nothing. */
  private accept(request: DirLoadRequest, full: FullListing, attemptsLeft: number): DirSnapshot {
    const { listing, version, revision } = full;
    const dir = this.dir(request.dirKey);
    const held = this.heldSnapshot(request.dirKey);
    const changes = held && listing.changesFrom(held.items);
    const isSame = changes?.upserts.length === 0 && changes.deletes.length === 0;
    if (changes?.deletes.length) {
      const keys = new Set(changes.deletes);
      this.needs.onVanished(held!.items.filter(({ key }) => keys.has(key)));
    }
    const snapshot = snapshotOf(request, isSame ? held!.items : listing.items);
    this.needs.cache.set(request.dirKey, snapshot);
    dir.isStale = false;
    dir.baseline = undefined;
    if (revision === undefined) return snapshot;
    if (isSame && dir.isMirrored) dir.baseline = { version, revision };
    else
      void this.save(snapshot, changes, { version, revision }, () => this.syncLater(request, attemptsLeft));
    return snapshot;
  }

  /** Hands the listing to the host. Nobody waits for it: a long one takes a while. */
  private async save(
    { dirKey, items }: DirSnapshot,
    changes: ListingChanges | undefined,
    { version, revision }: DirBaseline,
    onRefused: () => void,
  ): Promise<void> {
    const { localStore } = this.needs;
    const dir = this.dir(dirKey);
    const { generation } = dir;
    const isSmall = changes && changes.upserts.length + changes.deletes.length <= mostChanges;
    const update = dir.isMirrored && isSmall && ({ action: 'delta', ...changes } as const);
    const job = (dir.background = {});
    dir.isMirrored = false;
    const saved = update
      ? await localStore.applyUpdate(dirKey, revision, update)
      : await localStore.replaceItems(dirKey, items, revision);
    if (dir.background === job) dir.background = undefined;
    if (saved === false) {
      // The folder has changed since it was listed.
      onRefused();
    } else if (saved !== undefined && dir.generation === generation) {
      dir.isMirrored = true;
      dir.baseline = { version, revision: saved };
    }
  }

  private supersede(dir: DirState): void {
    dir.generation += 1;
    dir.background = undefined;
  }

  private dir(dirKey: string): DirState {
    let dir = this.dirs.get(dirKey);
    if (!dir) this.dirs.set(dirKey, (dir = { generation: 0, isStale: false, isMirrored: false }));
    return dir;
  }
}
