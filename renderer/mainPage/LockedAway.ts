import { channels } from '../../bridge/channels';
import type { DiskItem } from '../../common/diskItem';
import { albumServiceToken } from '../album/library/AlbumService';
import { diskServiceToken } from '../drive/services/DiskService';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { isOnlineDoc } from '../foundation/helpers/fileTypes';
import { createLogger } from '../foundation/log';
import type { NetworkService } from '../foundation/network/NetworkService';
import { retryLater } from '../foundation/network/retryLater';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { DriveItem } from '../safebox/api/SafeBoxApi';
import { readMoves } from '../safebox/awaitedMoves';
import { safeBoxServiceToken } from '../safebox/service/SafeBoxService';
import { searchServiceToken } from '../search/SearchService';
import type { NativeEditing } from './NativeEditing';

const log = createLogger('safeBox');

/** Older versions have left their doubts there. */
const movesKey = 'safebox/doubtful-moves';

interface Needs {
  container: ServiceContainer;
  platform: PlatformAdapter;
  userScopedStorage: UserScopedStorage;
  network: Pick<NetworkService, 'onStatusChange'>;
  editing: Pick<NativeEditing, 'forget'>;
  onForgotten(): void;
}

/** Sees to it that no copy and no name of what lies in the safe box stays on this machine. */
export class LockedAway {
  private failures = 0;
  private stopRetry = () => {};

  constructor(private readonly needs: Needs) {}

  /** `keys` are those of the items, and of folders in them of which this machine knows something. */
  forget(items: readonly DriveItem[], keys: string[]): void {
    const { container, platform, editing, onForgotten } = this.needs;
    container.resolve(diskServiceToken).dropItems(items);
    editing.forget(keys);
    platform.ipc.send(channels.clipboard.forgetPasted);
    platform.ipc.send(channels.network.forgetPictures);
    container.resolve(searchServiceToken).forgetNames(items.map(({ name }) => name));
    const files = items.filter(({ isDir }) => !isDir);
    const album = container.resolve(albumServiceToken);
    album.removePhotosLocal(files.map(({ key }) => key));
    album.forgetKept();
    onForgotten();
  }

  /**
   * These are about to move in, with `keys` as above. The next sign-in looks what has come of it: the client may end before
   * it knows, and an editor may hold on to a copy.
   */
  remember(items: readonly DriveItem[], keys: readonly string[]): void {
    const moving = new Set(items.map(({ key }) => key));
    const below = keys
      .filter(key => !moving.has(key))
      .map(key => ({ key, isDir: true, parentKey: '', name: '' }));
    // Of online documents there are no copies, and nobody could tell that one has stayed in the drive.
    const nameless = items
      .filter(item => !isOnlineDoc(item))
      .map(({ key, isDir, parentKey }) => ({ key, isDir, parentKey, name: '' }));
    this.keepMoves([...this.movesOf(), ...below, ...nameless]);
  }

  /** All of these have moved in: they are only worth another look while there may be a copy. */
  async settle(keys: readonly string[]): Promise<void> {
    const opened = new Set(await this.needs.platform.nativeOpen.listCopyFolders());
    const moved = new Set(keys);
    const isMoved = ({ key }: DriveItem) => moved.has(key);
    const hasCopies = ({ key, isDir, parentKey }: DriveItem) => opened.has(isDir ? key : parentKey);
    const moves = this.movesOf();
    if (!moves.filter(isMoved).some(hasCopies)) this.keepMoves(moves.filter(move => !isMoved(move)));
  }

  readonly begin = async (uid: string): Promise<void> => {
    this.stopRetry();
    const moves = uid ? this.movesOf(uid) : [];
    if (!moves.length) return;
    try {
      const locked = await this.needs.container.resolve(diskServiceToken).findUnreachable(moves);
      const items = locked.filter(({ parentKey }) => parentKey);
      const keys = locked.map(({ key }) => key);
      if (items.length) this.forget(items, keys);
      this.failures = 0;
      const looked = new Set(moves.map(({ key }) => key));
      const later = this.movesOf(uid).filter(({ key }) => !looked.has(key));
      this.keepMoves(later, uid);
    } catch (error) {
      log.warn('Nobody knows yet what has moved in', error);
      this.stopRetry = retryLater(this.needs.network, this.failures++, () => void this.begin(uid));
    }
  };

  /**
   * Another device has taken these items out of their folder, perhaps into the safe box. The service doesn't say so. But
   * what is neither elsewhere in the drive nor in the recycle bin can only lie in the box.
   */
  readonly lookFor = async (vanished: readonly DiskItem[]): Promise<void> => {
    try {
      const status = await this.needs.container.resolve(safeBoxServiceToken).status.check();
      if (status === 'ready' || status === 'vip_expired') await this.forgetLocked(vanished);
    } catch (error) {
      log.warn('What has left a folder could not be looked for', error);
    }
  };

  private movesOf(uid?: string): DriveItem[] {
    return readMoves(this.needs.userScopedStorage, movesKey, uid);
  }

  private keepMoves(moves: readonly DriveItem[], uid?: string): void {
    this.needs.userScopedStorage.setString(movesKey, JSON.stringify(moves), uid);
  }

  private async forgetLocked(items: readonly DriveItem[]): Promise<void> {
    const { container, platform } = this.needs;
    const disk = container.resolve(diskServiceToken);
    const locked = await disk.findUnreachable(items);
    if (!locked.length) return;
    // Documents may have been opened from folders deep in the items.
    const opened = await platform.nativeOpen.listCopyFolders();
    const folders = opened.map(key => ({ key, name: '', isDir: true, parentKey: '' }));
    const below = await disk.findUnreachable(folders);
    this.forget(
      locked,
      [...locked, ...below].map(({ key }) => key),
    );
  }
}
