import { ApiError } from '../../foundation/errors';
import { failureText } from '../../foundation/network/failureText';
import { orIfDone } from '../../foundation/network/orIfDone';
import type { AppStore } from '../../foundation/store/appState';
import { albumActions } from '../albumSlice';
import type { AlbumGroup, AlbumPhoto, PhotoId } from '../records';
import type { AlbumApi } from './AlbumApi';
import type { AlbumLocalStore } from './AlbumLocalStore';
import {
  AlbumGroupDeleteFailedError,
  AlbumGroupRenameFailedError,
  AlbumListFailedError,
} from './albumErrors';
import { mapAlbumGroup } from './mapAlbums';

/** An answer that is no older serves whoever only compares. */
const freshFor = 5000;

type Change = (groups: AlbumGroup[]) => AlbumGroup[];

interface AlbumGroupsNeeds {
  api: AlbumApi;
  snapshots: AlbumLocalStore;
  store: Pick<AppStore, 'getState'>;
  dispatch: AppStore['dispatch'];
}

/** The albums of the account. What is changed here shows at once, and no longer when the service refuses it. */
export class AlbumGroups {
  /** As the service has them. */
  private groups: AlbumGroup[] = [];
  private readonly pending = new Set<Change>();
  /** Counts what has made answers on their way useless. */
  private changes = 0;
  private answeredAt = 0;
  private asking?: Promise<AlbumGroup[]>;

  constructor(private readonly needs: AlbumGroupsNeeds) {}

  /** Brings those of the last time, unless there are any. False when none are known. */
  prepare(): boolean {
    if (this.isInitialized) return true;
    const known = this.needs.snapshots.getSnapshot('groups')?.groups;
    if (!known) return false;
    this.groups = known;
    this.show();
    return this.isInitialized;
  }

  /** The albums that this machine knows show at once. */
  async load(): Promise<void> {
    if (this.isInitialized || !this.prepare()) return this.refresh();
    await this.sync();
  }

  async refresh(): Promise<void> {
    const { dispatch } = this.needs;
    // An answer that is on its way may be too old already.
    this.noteChange();
    dispatch(albumActions.setGroupsLoading(true));
    dispatch(albumActions.setGroupsError(null));
    try {
      await this.ask();
      this.show();
    } catch (cause) {
      dispatch(albumActions.setGroupsError(failureText(cause)));
      throw new AlbumListFailedError(cause);
    } finally {
      dispatch(albumActions.setGroupsLoading(false));
    }
  }

  /** Quietly. */
  async sync(): Promise<void> {
    if (!this.isInitialized) return this.load();
    try {
      await this.ask();
      this.show(albumActions.patchGroups);
    } catch (error) {
      console.warn('[AlbumService] syncGroups 后台同步失败，保留本地缓存:', error);
    }
  }

  /** What lists of photos are compared with; nothing when the service doesn't answer. */
  async getForCheck(isUpToDate = false): Promise<AlbumGroup[] | null> {
    try {
      if (isUpToDate || this.asking || Date.now() - this.answeredAt >= freshFor) {
        await this.ask();
        if (this.isInitialized) this.show(albumActions.patchGroups);
      }
      return this.groups;
    } catch {
      return null;
    }
  }

  /** Photos have come, gone or changed their album. */
  noteChange(): void {
    this.changes += 1;
    this.answeredAt = 0;
  }

  async create(groupName: string): Promise<{ groupId: number; groupName: string }> {
    const before = new Set(this.groups.map(({ groupId }) => groupId));
    const created = await this.sure(() => this.needs.api.createGroup({ groupName })).catch(async error => {
      // Whoever tried again after a lost answer would hear that the name is taken.
      const groups = error instanceof ApiError ? await this.ask().catch(() => []) : [];
      const made = groups.find(group => group.groupName === groupName && !before.has(group.groupId));
      if (!made) throw error;
      return made;
    });
    const empty = { totalCount: 0, picCount: 0, videoCount: 0, coverUrl: '', topFlag: false };
    const others = this.groups.filter(({ groupId }) => groupId !== created.groupId);
    this.groups = [...others, { ...empty, ...created }];
    this.noteChange();
    this.show();
    this.keep();
    await this.sync();
    return created;
  }

  rename(groupId: number, srcGroupName: string, dstGroupName: string): Promise<void> {
    return this.change({
      change: groups => changeGroup(groups, groupId, { groupName: dstGroupName }),
      send: () => this.needs.api.modGroup({ groupId, srcGroupName, dstGroupName }),
      failure: AlbumGroupRenameFailedError,
    });
  }

  delete(groupId: number, groupName: string): Promise<void> {
    return this.change({
      change: groups => groups.filter(group => group.groupId !== groupId),
      send: () => this.needs.api.deleteGroup({ groupId, groupName }),
      failure: AlbumGroupDeleteFailedError,
    });
  }

  setCover(groupId: number, { fileId, pdirKey, thumbUrl }: PhotoId & Pick<AlbumPhoto, 'thumbUrl'>) {
    return this.change({
      change: groups => changeGroup(groups, groupId, { coverUrl: thumbUrl }),
      send: () => this.needs.api.setGroupCover({ groupId, fileId, pdirKey }),
      failure: AlbumListFailedError,
    });
  }

  private get isInitialized(): boolean {
    return this.needs.store.getState().album.groupsInitialized;
  }

  private async change({ change, send, failure: Failure }: GroupEdit): Promise<void> {
    this.pending.add(change);
    this.show();
    try {
      await this.sure(() => orIfDone(send(), () => this.isDone(change)));
      this.groups = change(this.groups);
      this.keep();
    } catch (cause) {
      throw new Failure(cause);
    } finally {
      this.pending.delete(change);
      this.noteChange();
      this.show();
    }
  }

  /** Whether the albums of the service have the change already. */
  private async isDone(change: Change): Promise<boolean> {
    this.noteChange();
    const groups = await this.ask();
    return JSON.stringify(change(groups)) === JSON.stringify(groups);
  }

  /** When it fails, the service may have done it all the same, and only the answer was lost. */
  private async sure<Answer>(send: () => Promise<Answer>): Promise<Answer> {
    try {
      return await send();
    } catch (error) {
      this.noteChange();
      // With their covers, which `sync` leaves as they are.
      void this.ask().then(
        () => this.show(),
        () => {},
      );
      throw error;
    }
  }

  private show(
    action: typeof albumActions.setGroups | typeof albumActions.patchGroups = albumActions.setGroups,
  ) {
    let shown = this.groups;
    for (const change of this.pending) shown = change(shown);
    this.needs.dispatch(action(shown));
  }

  private keep(): void {
    const { groups } = this;
    const { length: offset } = groups;
    this.needs.snapshots.saveSnapshot('groups', { fingerprint: '', finished: true, offset, groups });
  }

  private ask(): Promise<AlbumGroup[]> {
    this.asking ??= this.askNow().finally(() => {
      this.asking = undefined;
    });
    return this.asking;
  }

  /** Asks again as long as a change made here was quicker than the answer. */
  private async askNow(): Promise<AlbumGroup[]> {
    for (;;) {
      const { changes } = this;
      const { groups } = await this.needs.api.getGroups();
      if (changes !== this.changes) continue;
      this.answeredAt = Date.now();
      this.groups = groups.map(mapAlbumGroup);
      this.keep();
      return this.groups;
    }
  }
}

interface GroupEdit {
  change: Change;
  send(): Promise<void>;
  failure: new (cause: unknown) => Error;
}

const changeGroup = (groups: AlbumGroup[], groupId: number, fields: Partial<AlbumGroup>): AlbumGroup[] =>
  groups.map(group => (group.groupId === groupId ? { ...group, ...fields } : group));
