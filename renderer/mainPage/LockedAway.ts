import { channels } from '../../bridge/channels';
import type { DiskItem } from '../../common/diskItem';
import { albumServiceToken } from '../album/library/AlbumService';
import { diskServiceToken } from '../drive/services/DiskService';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { createLogger } from '../foundation/log';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { DriveItem } from '../safebox/api/SafeBoxApi';
import { safeBoxServiceToken } from '../safebox/service/SafeBoxService';
import { searchServiceToken } from '../search/SearchService';
import type { NativeEditing } from './NativeEditing';

const log = createLogger('safeBox');

const doubtsKey = 'safebox/doubtful-moves';

interface Needs {
  container: ServiceContainer;
  platform: PlatformAdapter;
  userScopedStorage: UserScopedStorage;
  editing: Pick<NativeEditing, 'forget'>;
  onForgotten(): void;
}

/** Sees to it that no copy and no name of what lies in the safe box stays on this machine. */
export class LockedAway {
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

  /** Nobody can tell whether these have moved in. Should the page go before that, the next sign-in looks. */
  doubt(items: readonly DriveItem[]): void {
    const nameless = items.map(({ key, isDir, parentKey }) => ({ key, isDir, parentKey, name: '' }));
    this.needs.userScopedStorage.setString(doubtsKey, JSON.stringify([...this.doubts, ...nameless]));
  }

  readonly begin = async (uid: string): Promise<void> => {
    if (!uid || !this.doubts.length) return;
    try {
      await this.forgetLocked(this.doubts);
      this.needs.userScopedStorage.removeKey(doubtsKey, uid);
    } catch (error) {
      log.warn('Nobody knows yet what has moved in', error);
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

  private get doubts(): DriveItem[] {
    return JSON.parse(this.needs.userScopedStorage.getString(doubtsKey) ?? '[]');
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
