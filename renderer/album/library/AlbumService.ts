import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { orIfDone } from '../../foundation/network/orIfDone';
import type { AppStore } from '../../foundation/store/appState';
import { albumActions } from '../albumSlice';
import type { AlbumPhoto, PhotoId } from '../records';
import type { AlbumApi } from './AlbumApi';
import { AlbumGroups } from './AlbumGroups';
import type { AlbumLocalStore } from './AlbumLocalStore';
import { AlbumListFailedError } from './albumErrors';
import { LoadedPhotos, type PhotoPage } from './LoadedPhotos';
import { PhotoLoader, type PhotoSource } from './PhotoLoader';
import { allPhotosOf, groupPhotosOf, readGroupPage } from './photoSources';

interface AlbumServiceNeeds {
  api: AlbumApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  snapshots: AlbumLocalStore;
}

/** In milliseconds: so long the service may take until its albums tell of a move. */
const toldAfter = 3000;

export const albumServiceToken = createServiceToken<AlbumService>('AlbumService');

/**
 * The photo library of the account: its albums, the photos of one of them, and all photos. Screens see them in the
 * store's `album` slice.
 */
export class AlbumService {
  private readonly groups: AlbumGroups;
  private readonly allPhotos: PhotoLoader;
  /** The albums that were opened so far. An answer that comes late finds its own list. */
  private readonly opened = new Map<number, PhotoLoader>();
  private openList?: PhotoLoader;
  private lateLook?: ReturnType<typeof setTimeout>;
  private isStale = false;
  private isOver = false;

  constructor(private readonly needs: AlbumServiceNeeds) {
    const { api, snapshots, store } = needs;
    this.groups = new AlbumGroups({ api, snapshots, store, dispatch: this.dispatch });
    this.allPhotos = this.loaderOf(allPhotosOf(api), ({ state }) =>
      this.dispatch(albumActions.setAllPhotos(state)),
    );
  }

  // Screens hand these on as they are.
  loadGroups = () => this.groups.load();
  refreshGroups = () => this.groups.refresh();
  syncGroups = async (): Promise<void> => {
    // After a sign-out nothing counts as loaded any more, and what is kept would be read again and again.
    if (!this.isOver) await this.groups.sync();
  };
  createGroup = (name: string) => this.groups.create(name);
  renameGroup = (groupId: number, oldName: string, newName: string) =>
    this.groups.rename(groupId, oldName, newName);
  setGroupCover = (groupId: number, photo: PhotoId & Pick<AlbumPhoto, 'thumbUrl'>) =>
    this.groups.setCover(groupId, photo);

  /** Its photos stay in the drive, and in the library. */
  deleteGroup = async (groupId: number, name: string): Promise<void> => {
    await this.groups.delete(groupId, name);
    this.opened.delete(groupId);
    this.needs.snapshots.deleteSnapshot(`group:${groupId}`);
    void this.syncGroups();
  };

  enterGroup = (groupId: number): Promise<void> => {
    const list = this.groupPhotos(groupId);
    this.openList = list;
    this.dispatch(albumActions.setActiveGroup(groupId));
    this.dispatch(albumActions.setGroupPhotos(list.state));
    this.beginVisit();
    return list.open();
  };

  exitGroup = (): void => {
    this.openList = undefined;
    this.dispatch(albumActions.setActiveGroup(null));
  };

  loadMorePhotos = async (): Promise<void> => this.openList?.loadMore();
  refreshGroupPhotos = (groupId: number) => this.groupPhotos(groupId).refresh();
  revalidateGroupPhotos = async (groupId: number): Promise<void> => this.opened.get(groupId)?.check();

  /** They leave the album at once, and are back at their places when the service refuses. */
  movePhotosToGroup = async (
    srcGroupId: number,
    dstGroupId: number,
    photos: readonly PhotoId[],
  ): Promise<void> => {
    const fileList = photos.map(({ fileId, pdirKey }) => ({ fileId, pdirKey }));
    const fileIds = photos.map(photo => photo.fileId);
    const source = this.groupPhotos(srcGroupId);
    let hasMoved = false;
    try {
      await source.removeWhile(fileIds, () =>
        orIfDone(
          this.needs.api.batchMovePicToGroup({ srcGroupId, dstGroupId, fileList }),
          // The service moves all photos or none.
          () => this.isInGroup(dstGroupId, fileIds[0]!),
        ),
      );
      hasMoved = true;
      // Nobody scrolls an empty list.
      if (!source.state.photos.length) void source.loadMore().catch(() => {});
    } catch (cause) {
      throw new AlbumListFailedError(cause);
    } finally {
      // After a failure, too: they may have moved all the same, and only the answer got lost.
      this.groups.noteChange();
      void this.syncGroups();
      const changed = [this.opened.get(dstGroupId), ...(hasMoved ? [] : [source])];
      for (const list of changed) void list?.catchUp().catch(() => {});
      clearTimeout(this.lateLook);
      if (!this.isOver)
        this.lateLook = setTimeout(() => void this.catchUp().then(this.syncGroups), toldAfter);
    }
  };

  /** The first photos of an album, for a choice among them: no list changes. */
  listGroupPhotosOnce = async (groupId: number): Promise<AlbumPhoto[]> =>
    (await this.listGroupPhotosPage(groupId)).items;
  listGroupPhotosPage = (groupId: number, serverVersion?: string): Promise<PhotoPage> =>
    readGroupPage(this.needs.api, groupId, serverVersion).catch(listFailed);

  /** Before somebody opens the page. Answers what it will show first. */
  prepare = (): readonly AlbumPhoto[] => {
    this.groups.prepare();
    this.allPhotos.prepare();
    return this.allPhotos.state.photos;
  };
  openAllPhotos = (): Promise<void> => {
    this.beginVisit();
    return this.allPhotos.open();
  };
  listAllPhotos = () => this.allPhotos.refresh();
  refreshAllPhotos = () => this.allPhotos.refresh();
  revalidateAllPhotos = () => this.allPhotos.check();
  loadMoreAllPhotos = () => this.allPhotos.loadMore();

  /** Photos that are gone from the drive leave all lists. */
  removePhotosLocal = (fileIds: readonly string[]): void => {
    if (!fileIds.length) return;
    for (const list of this.lists) list.remove(fileIds);
    this.groups.noteChange();
    if (this.needs.store.getState().album.groupsInitialized) void this.syncGroups();
  };

  /**
   * Photos have gone where they are private, perhaps deep in a folder: nobody here knows which. Lists on the screen catch up
   * with the service; of the others nothing is kept that could name them.
   */
  forgetKept(): void {
    for (const [groupId, list] of this.opened) if (list !== this.openList) this.opened.delete(groupId);
    this.allPhotos.forgetRestored();
    this.needs.snapshots.deleteSnapshot();
  }

  renamePhotoLocal(fileId: string, filename: string): void {
    for (const list of this.lists) list.rename(fileId, filename);
  }

  /** Photos have come or gone. Screens stay where they are, and show the others in their places. */
  async catchUp(): Promise<void> {
    this.groups.noteChange();
    await Promise.allSettled([this.allPhotos.catchUp(), this.openList?.catchUp()]);
  }

  /** Something failed, and the service may have done it all the same. New names are seen at the next visit. */
  recheck = (): Promise<void> => {
    this.markStale();
    return this.catchUp();
  };

  /** Files were moved or restored elsewhere in the client: the next visit begins anew. */
  markStale(): void {
    this.isStale = true;
  }

  /** The last photo on the screen. What changes above it leaves it where it is. */
  noteLastShownPhoto(list: 'all' | 'group', photo: AlbumPhoto | undefined): void {
    const loader = list === 'all' ? this.allPhotos : this.openList;
    if (loader) loader.lastShown = photo;
  }

  dispose(): void {
    clearTimeout(this.lateLook);
    this.isOver = true;
  }

  private get lists(): PhotoLoader[] {
    return [this.allPhotos, ...this.opened.values()];
  }

  private async isInGroup(groupId: number, fileId: string): Promise<boolean> {
    const read = new LoadedPhotos();
    while (!read.finished) {
      const page = await readGroupPage(this.needs.api, groupId, read.serverVersion);
      if (page.items.some(photo => photo.fileId === fileId)) return true;
      read.add(page);
    }
    return false;
  }

  private beginVisit(): void {
    if (this.isStale) for (const list of this.lists) list.doubt();
    this.isStale = false;
  }

  private groupPhotos(groupId: number): PhotoLoader {
    const known = this.opened.get(groupId);
    if (known) return known;
    const list = this.loaderOf(groupPhotosOf(this.needs.api, groupId), shown => {
      if (shown === this.openList) this.dispatch(albumActions.setGroupPhotos(shown.state));
    });
    this.opened.set(groupId, list);
    return list;
  }

  private loaderOf(source: PhotoSource, onChange: (list: PhotoLoader) => void): PhotoLoader {
    const list: PhotoLoader = new PhotoLoader({
      source,
      snapshots: this.needs.snapshots,
      getGroups: isUpToDate => this.groups.getForCheck(isUpToDate),
      onChange: () => onChange(list),
    });
    return list;
  }

  /** An answer for the account before isn't for the one that is signed in now. */
  private readonly dispatch: AppStore['dispatch'] = action =>
    this.isOver ? action : this.needs.store.dispatch(action);
}

const listFailed = (cause: unknown): never => {
  throw new AlbumListFailedError(cause);
};
