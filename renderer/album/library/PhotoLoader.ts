import { failureText } from '../../foundation/network/failureText';
import { noPhotos, type PhotoListState } from '../albumSlice';
import type { AlbumGroup, AlbumPhoto } from '../records';
import type { AlbumLocalStore, AlbumScope } from './AlbumLocalStore';
import { AlbumListFailedError } from './albumErrors';
import { LoadedPhotos, type PhotoPage } from './LoadedPhotos';
import { growthBetween, sumOf } from './photoCounts';
import { beginsWith, keepUnchanged, readChanges } from './readChanges';

export interface PhotoSource {
  readonly scope: AlbumScope;
  /** So many of the newest photos are kept on this machine for the next time. */
  readonly keptCount: number;
  /** The page behind these photos, or the first. */
  read(loaded?: LoadedPhotos): Promise<PhotoPage>;
  /** The photo that has so many before it; absent where the service doesn't count them. */
  at?(offset: number): Promise<AlbumPhoto | undefined>;
  /** How many photos there are, in the words of `photoCounts`. */
  countsIn(groups: AlbumGroup[]): string | undefined;
}

interface PhotoLoaderNeeds {
  source: PhotoSource;
  snapshots: AlbumLocalStore;
  /** The albums as the service has them now; nothing when it doesn't answer. */
  getGroups(isUpToDate?: boolean): Promise<AlbumGroup[] | null>;
  onChange(): void;
}

/**
 * Loads one list of photos, page by page, and keeps it as the service has it. Others add and delete photos meanwhile:
 * an answer that was on its way during a change made here is asked for anew, and so is what it was compared with.
 */
export class PhotoLoader {
  state = noPhotos;
  /** The last photo on the screen. What changes above it must not take it away. */
  lastShown?: AlbumPhoto;
  /** What nobody has looked at may stay as it was the last time. */
  private isOpened = false;
  private loaded = new LoadedPhotos();
  /** How many photos the service had when the list was as it had them; empty when nobody knows. */
  private counts = '';
  /** So many of them were taken off the list since. */
  private removedCount = 0;
  /** Counts what has made answers on their way useless. */
  private changes = 0;
  private newestLoad = 0;
  /** The page behind the list, as it is on its way. */
  private ahead?: { changes: number; page: Promise<PhotoPage | undefined> };
  /** The service has said that the list begins like this. */
  private isCurrent = false;
  /** Nothing of the list can be taken over: it may lack photos anywhere, or have them under old names. */
  private isDoubtful = false;
  /** Photos that are about to leave, until the service agrees. */
  private readonly leaving = new Set<string>();
  /** So many photos were missing at the end of the list. The service may count others than it lists. */
  private missing = 0;
  private opening?: Promise<void>;
  private comparing?: Promise<void>;

  constructor(private readonly needs: PhotoLoaderNeeds) {}

  /** Brings what was known at the last time, unless there is something. */
  prepare(): void {
    if (!this.state.initialized) this.restore();
  }

  /** What is known shows at once. */
  async open(): Promise<void> {
    this.isOpened = true;
    this.lastShown = undefined;
    this.prepare();
    if (this.state.initialized) return this.check();
    this.opening ??= this.refresh().finally(() => {
      this.opening = undefined;
    });
    return this.opening;
  }

  /** From the top. */
  refresh(): Promise<void> {
    this.isCurrent = false;
    return this.load(async isNewest => {
      const page = await this.read();
      if (!isNewest()) return;
      const fresh = new LoadedPhotos();
      fresh.add({ ...page, items: page.items.map(keepUnchanged(this.loaded.photos)) });
      this.accept(fresh, '');
      void this.noteCounts();
    });
  }

  /** What was only brought from the last time, as long as nobody has opened the list. */
  forgetRestored(): void {
    if (this.isOpened) return;
    this.loaded = new LoadedPhotos();
    this.counts = '';
    this.show({ initialized: false });
  }

  /** Compares the list with the service's. It stays as it is when nobody answers. */
  async check(): Promise<void> {
    if (!this.state.initialized) return;
    try {
      await this.compare();
      if (this.state.error !== null) this.show({ error: null });
    } catch (error) {
      console.warn(`[AlbumService] ${this.needs.source.scope} 后台同步失败，保留本地数据:`, error);
    }
  }

  /** The library has changed by what was done here. */
  async catchUp(): Promise<void> {
    this.noteChange();
    if (!this.isOpened || !this.state.initialized) return;
    this.isCurrent = false;
    await this.load(() => this.compare());
  }

  async loadMore(): Promise<void> {
    const { loading, initialized } = this.state;
    if (loading) return;
    if (!initialized) return this.refresh();
    if (this.isCurrent && this.loaded.finished) return;
    await this.load(async isNewest => {
      if (!this.isCurrent) await this.compare();
      if (!isNewest() || this.loaded.finished) return;
      const page = await this.read(() => this.readNext());
      if (!isNewest()) return;
      const isShort = this.loaded.photos.length < this.needs.source.keptCount;
      this.loaded.add(page);
      this.readAhead();
      this.show();
      if (isShort) this.keep();
      if (this.loaded.finished) void this.checkEnd();
    });
  }

  remove(fileIds: readonly string[]): void {
    const count = this.loaded.remove(new Set(fileIds));
    this.removedCount += count;
    this.noteChange();
    if (!count) return;
    this.show();
    this.keep();
  }

  rename(fileId: string, filename: string): void {
    this.noteChange();
    if (!this.loaded.photos.some(photo => photo.fileId === fileId)) return;
    this.loaded.rename(fileId, filename);
    this.show();
    this.keep();
  }

  /** Takes photos off the list while they are moved elsewhere. Each is at its place again when that fails. */
  async removeWhile(fileIds: readonly string[], move: () => Promise<unknown>): Promise<void> {
    for (const id of fileIds) this.leaving.add(id);
    this.show();
    try {
      await move();
      this.remove(fileIds);
    } finally {
      for (const id of fileIds) this.leaving.delete(id);
      this.show();
    }
  }

  /** Files were moved or restored, and any of these photos may be among them. */
  doubt(): void {
    this.isDoubtful = true;
  }

  private noteChange(): void {
    this.changes += 1;
  }

  private restore(): void {
    const { source, snapshots } = this.needs;
    const known = snapshots.getSnapshot(source.scope);
    if (!known?.photos) return;
    this.loaded.add({ items: known.photos, finished: known.finished, serverVersion: '' });
    this.counts = known.fingerprint;
    this.show({ initialized: true });
  }

  private keep(): void {
    const { source, snapshots } = this.needs;
    const { photos, finished, offset } = this.loaded;
    const isWhole = photos.length <= source.keptCount;
    snapshots.saveSnapshot(source.scope, {
      fingerprint: this.counts,
      finished: isWhole && finished,
      offset: isWhole ? offset : source.keptCount,
      photos: photos.slice(0, source.keptCount),
    });
  }

  private show(change: Partial<PhotoListState> = {}): void {
    const { photos, finished } = this.loaded;
    const { leaving } = this;
    const staying = leaving.size ? photos.filter(photo => !leaving.has(photo.fileId)) : photos;
    this.state = { ...this.state, photos: staying, finished, ...change };
    this.needs.onChange();
  }

  /** Only the newest load counts: its answer, its failure and its mark. */
  private async load(work: (isNewest: () => boolean) => Promise<void>): Promise<void> {
    const load = ++this.newestLoad;
    const isNewest = () => load === this.newestLoad;
    // A failure stays told until the answer is there: without its notice, the photos would move up and down again.
    this.show({ loading: true });
    try {
      await work(isNewest);
      if (isNewest()) this.show({ loading: false, error: null });
    } catch (cause) {
      if (!isNewest()) return;
      this.show({ loading: false, error: failureText(cause) });
      // The album itself may be gone.
      void this.count(true);
      throw new AlbumListFailedError(cause);
    }
  }

  private async read(ask = () => this.needs.source.read()): Promise<PhotoPage> {
    for (;;) {
      const { changes } = this;
      const page = await ask();
      if (changes === this.changes) return page;
    }
  }

  private async readNext(): Promise<PhotoPage> {
    const { ahead, changes, loaded, needs } = this;
    this.ahead = undefined;
    const page = ahead?.changes === changes ? await ahead.page : undefined;
    return page ?? needs.source.read(loaded);
  }

  /** Whoever scrolls fast, or folds everything, needs one page after the other. */
  private readAhead(): void {
    const { changes, loaded, needs } = this;
    if (!loaded.finished) this.ahead = { changes, page: needs.source.read(loaded).catch(() => undefined) };
  }

  private async count(isUpToDate?: boolean): Promise<string | undefined> {
    const groups = await this.needs.getGroups(isUpToDate);
    return groups ? this.needs.source.countsIn(groups) : undefined;
  }

  private async noteCounts(): Promise<void> {
    const { changes } = this;
    const counts = await this.count();
    if (changes !== this.changes || counts === undefined) return;
    this.setCounts(counts);
    this.keep();
  }

  private setCounts(counts: string): void {
    this.counts = counts;
    this.removedCount = 0;
  }

  /** How many photos were added elsewhere, less those that were deleted there. */
  private growthTo(counts: string | undefined): number | undefined {
    if (!counts || !this.counts) return 0;
    const growth = growthBetween(this.counts, counts);
    return growth === undefined ? undefined : growth + this.removedCount;
  }

  /** Where a photo has gone from an album and an older one has come to it, no count tells, but the end has moved. */
  private async endsInPlace({ photos, offset }: LoadedPhotos, { items }: PhotoPage): Promise<boolean> {
    const { source } = this.needs;
    if (!source.at || photos.length <= items.length) return true;
    return (await source.at(offset - 1))?.key === photos.at(-1)!.key;
  }

  private accept(fresh: LoadedPhotos, counts: string | undefined): void {
    this.loaded = fresh;
    if (counts !== undefined) this.setCounts(counts);
    this.isCurrent = true;
    this.isDoubtful = false;
    this.noteChange();
    this.show({ initialized: true });
    this.keep();
  }

  private compare(): Promise<void> {
    this.comparing ??= this.compareNow().finally(() => {
      this.comparing = undefined;
    });
    return this.comparing;
  }

  private async compareNow(): Promise<void> {
    const { source } = this.needs;
    for (;;) {
      const { changes, loaded: old } = this;
      const [page, counts] = await Promise.all([source.read(), this.count()]);
      let growth = this.isDoubtful ? undefined : this.growthTo(counts);
      if (growth === 0 && !(await this.endsInPlace(old, page))) growth = undefined;
      if (changes !== this.changes) continue;
      if (growth === 0 && beginsWith(old.photos, page.items)) {
        this.confirm(page, counts);
        return;
      }
      const fresh = await readChanges({
        old,
        growth,
        page,
        lastShown: this.lastShown,
        readOn: loaded => (changes === this.changes ? source.read(loaded) : undefined),
      });
      if (changes !== this.changes) continue;
      this.accept(fresh, counts);
      return;
    }
  }

  private confirm(page: PhotoPage, counts: string | undefined): void {
    const { loaded, isCurrent } = this;
    this.isCurrent = true;
    // The service may never say which page is the last. When it tells no counts either, the end that was found stays.
    const isWhole = loaded.finished && (counts === undefined ? isCurrent : Boolean(this.counts));
    if (page.serverVersion && (!loaded.serverVersion || loaded.photos.length <= page.items.length)) {
      loaded.serverVersion = page.serverVersion;
      loaded.finished = page.finished || isWhole;
      if (loaded.finished !== this.state.finished) this.show();
    }
    if (counts === undefined || counts === this.counts) return;
    this.setCounts(counts);
    this.keep();
  }

  /** Pages shift while others add and delete photos, and then some are left out. */
  private async checkEnd(): Promise<void> {
    await this.count(true);
    await this.check();
    const { photos, finished } = this.loaded;
    const missing = this.counts ? sumOf(this.counts) - this.removedCount - photos.length : 0;
    if (!finished || !missing || missing === this.missing) return;
    this.missing = missing;
    this.doubt();
    await this.check();
  }
}
