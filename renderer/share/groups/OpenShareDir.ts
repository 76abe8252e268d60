import { isGone } from '../../drive/api/isGone';
import type { DirPathEntry } from '../../drive/records';
import { failureText } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import type { ShareDirGroup } from '../records';
import { shareDirActions } from '../shareDirSlice';
import { mapShareDirEntries } from './mapShareDirs';
import { pagesOfFolder } from './pagesOfFolder';
import { type ShareDirApi, type ShareDirPlace, shareDirPageSize } from './ShareDirApi';
import { ShareDirDetailFailedError } from './shareDirErrors';

interface OpenShareDirNeeds {
  api: ShareDirApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  /** Somebody has dissolved the group, or taken the folder out of it. */
  onGone: () => void;
}

/** The open group and the way to one of its folders, in the store's `shareDir` slice. */
export class OpenShareDir {
  private lastAsked = 0;
  private lastShown = 0;

  constructor(private readonly needs: OpenShareDirNeeds) {}

  get detail() {
    return this.needs.store.getState().shareDir.detail;
  }

  /** Below it may be the way to one of its folders. */
  async open(group: ShareDirGroup, below: readonly DirPathEntry[] = []): Promise<void> {
    const { dirKey, dirName, ownerUin, pdirKey, members } = group;
    this.needs.store.dispatch(
      shareDirActions.detailStarted({
        groupDirKey: dirKey,
        groupName: dirName,
        ownerUin,
        shareRootDirKey: dirKey,
        groupPdirKey: pdirKey,
        members,
      }),
    );
    for (const folder of below) this.needs.store.dispatch(shareDirActions.detailPathPush(folder));
    await this.list(below.length ? undefined : pdirKey);
  }

  async enter(key: string, name: string): Promise<void> {
    if (!this.detail || this.detail.loading) return;
    this.needs.store.dispatch(shareDirActions.detailPathPush({ key, name }));
    await this.list();
  }

  async jumpTo(index: number): Promise<void> {
    const { detail } = this;
    if (!detail?.path[index] || index === detail.path.length - 1) return;
    this.needs.store.dispatch(shareDirActions.detailPathJump(index));
    await this.list();
  }

  async refresh(): Promise<void> {
    if (this.detail && !this.detail.loading) await this.list();
  }

  /** The folder on the screen, for whatever is done in it. */
  get place(): ShareDirPlace | undefined {
    const { detail } = this;
    if (!detail) return undefined;
    const { path, ownerUin, shareRootDirKey, groupPdirKey } = detail;
    return {
      pdirKey: path.at(-1)!.key,
      ppdirKey: path.at(-2)?.key ?? groupPdirKey,
      shareRootDirUin: ownerUin,
      shareRootDirKey,
    };
  }

  /** Those that the folder still has, or all when that can't be told. */
  stillIn<File extends { key: string }>({ pdirKey }: ShareDirPlace, files: readonly File[]): readonly File[] {
    if (this.place?.pdirKey !== pdirKey) return files;
    const { items, loading, hasMore, error } = this.detail!;
    if (loading || hasMore || error !== undefined) return files;
    const keys = new Set(items.map(({ key }) => key));
    return files.filter(({ key }) => keys.has(key));
  }

  /**
   * An answer counts only for the folder it was asked for, and not when a later one has come. The first page of a long
   * folder shows at once; one that is only refreshed keeps its rows until the new ones are complete.
   */
  private async list(pdirKey = this.detail!.path.at(-2)?.key ?? ''): Promise<void> {
    const { api, store } = this.needs;
    const { path, ownerUin, shareRootDirKey, items } = this.detail!;
    const dirKey = path.at(-1)!.key;
    const turn = ++this.lastAsked;
    const isLate = () => turn < this.lastShown || this.detail?.path.at(-1)?.key !== dirKey;
    const root = { shareRootDirUin: ownerUin, shareRootDirKey };
    const load = async (start: number) => {
      const { dirs, files } = await api.listDirFiles({ pdirKey, dirKey, start, ...root });
      return { items: mapShareDirEntries(dirs, files, dirKey) };
    };
    try {
      for await (const page of pagesOfFolder(shareDirPageSize, load)) {
        if (isLate()) return;
        if (page.hasMore && items.length) continue;
        this.lastShown = turn;
        store.dispatch(shareDirActions.detailFulfilled(page));
      }
    } catch (cause) {
      if (isLate()) return;
      this.lastShown = turn;
      store.dispatch(shareDirActions.detailRejected({ error: failureText(cause), isGone: isGone(cause) }));
      if (isGone(cause)) this.needs.onGone();
      throw new ShareDirDetailFailedError(cause);
    }
  }
}
