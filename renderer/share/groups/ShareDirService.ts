import type { DiskItem } from '../../../common/diskItem';
import type { PlacedItem } from '../../../common/nativeOpen';
import { isGone } from '../../drive/api/isGone';
import type { DownloadItem } from '../../drive/services/DiskDownloadService';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { ApiError, messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import type { AppStore } from '../../foundation/store/appState';
import type { ShareDirEntry, ShareDirGroup, ShareDirTarget } from '../records';
import { shareDirActions } from '../shareDirSlice';
import { buildShareDirCopyRequests } from './buildShareDirCopyRequests';
import { OpenShareDir } from './OpenShareDir';
import { pagesOfFolder } from './pagesOfFolder';
import { drivePageSize, type ShareDirApi } from './ShareDirApi';
import { ShareDirList } from './ShareDirList';
import {
  ShareDirCopyFailedError,
  ShareDirCopyToHarbelFailedError,
  ShareDirCreateFailedError,
  ShareDirDeleteFailedError,
  ShareDirDissolveFailedError,
  ShareDirRenameFailedError,
} from './shareDirErrors';

interface ShareDirServiceNeeds {
  api: ShareDirApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  onGroupFileRenamed(file: PlacedItem): void;
  /** The account's invitations to it have ended. */
  onGroupLeft(): void;
  /** Ends when the service has what was saved here in these documents, or in those of these folders. */
  awaitSaves(items: readonly DownloadItem[]): Promise<void>;
}

/** It lies in the open folder, and may be a folder itself. */
type NamedFile = Pick<ShareDirEntry, 'key' | 'name'>;

const log = createLogger('shareDir');

export const shareDirServiceToken = createServiceToken<ShareDirService>('ShareDirService');

/**
 * The account's share groups, and the one that is open. Screens see both in the store's `shareDir` slice, and take the
 * operations each by itself.
 */
export class ShareDirService {
  private readonly list: ShareDirList;
  private readonly opened: OpenShareDir;

  constructor(private readonly needs: ShareDirServiceNeeds) {
    this.list = new ShareDirList(needs);
    this.opened = new OpenShareDir({ ...needs, onGone: () => void this.list.refreshInBackground() });
  }

  loadShareDirs = () => this.list.load();
  forceRefreshShareDirs = () => this.list.forceRefresh();

  /** People join a group in their browser, so one that the list doesn't have is asked for. */
  findShareDir = async (key: string): Promise<ShareDirGroup | undefined> => {
    const find = (groups: ShareDirGroup[]) => groups.find(({ dirKey }) => dirKey === key);
    return find(await this.loadShareDirs()) ?? find(await this.forceRefreshShareDirs());
  };

  openShareDir = (...way: Parameters<OpenShareDir['open']>) => this.opened.open(...way);
  openSubDir = (key: string, name: string) => this.opened.enter(key, name);
  jumpToPathIndex = (index: number) => this.opened.jumpTo(index);
  refreshDetail = () => this.opened.refresh();
  exitDetail = () => void this.needs.store.dispatch(shareDirActions.detailReset());

  /** A folder of the drive, as it comes in. */
  listHarbelDir = (dirKey: string) =>
    pagesOfFolder(drivePageSize, start => this.needs.api.listHarbelDir({ dirKey, start }));

  createShareDir = async (dirName: string): Promise<void> => {
    const known = new Set(this.groups.map(({ dirKey }) => dirKey));
    await this.changeList(this.needs.api.createShareDir({ dirName })).catch(cause => {
      // Whoever tried again after a lost answer would have two.
      const isNew = (group: ShareDirGroup) => group.dirName === dirName && !known.has(group.dirKey);
      if (!(cause instanceof ApiError && this.groups.some(isNew))) throw new ShareDirCreateFailedError(cause);
    });
    await this.forceRefreshShareDirs().catch(noteFailure);
  };

  /** From a member it means leaving. The caller loads the list anew. */
  dissolveShareDir = async (dirKey: string): Promise<void> => {
    await this.changeList(this.needs.api.dissolveShareDir({ dirKey })).catch(cause => {
      // Its owner was quicker, or the answer to the try before got lost.
      if (!isGone(cause)) throw new ShareDirDissolveFailedError(cause);
    });
    this.needs.onGroupLeft();
    this.needs.store.dispatch(shareDirActions.reset());
  };

  copyDiskItemsToShareDir = (
    { dirKey, pdirKey, ownerUin }: ShareDirGroup,
    items: readonly DiskItem[],
    signal?: AbortSignal,
  ) => {
    const target = {
      dstPdirKey: dirKey,
      dstPpdirKey: pdirKey,
      dstOwnerUin: ownerUin,
      shareRootDirUin: ownerUin,
      shareRootDirKey: dirKey,
    };
    return this.copyFromHarbel(items, target, signal);
  };

  /** The same for the folder on the screen. */
  importToOpenDir = async (items: readonly DiskItem[], signal?: AbortSignal): Promise<boolean> => {
    const { detail } = this.opened;
    if (!detail) throw new ShareDirCopyFailedError(undefined, translate('未在详情视图'));
    const { path, ownerUin, shareRootDirKey } = detail;
    const target = {
      dstPdirKey: path.at(-1)!.key,
      dstPpdirKey: path.at(-2)?.key ?? '',
      dstOwnerUin: ownerUin,
      shareRootDirUin: ownerUin,
      shareRootDirKey,
    };
    return this.copyFromHarbel(items, target, signal);
  };

  renameFile = async ({ key, name }: NamedFile, newName: string): Promise<void> => {
    const { place } = this.opened;
    if (!place) throw new ShareDirRenameFailedError(undefined, translate('未在详情视图'));
    const names = { srcFilename: name, dstFilename: newName };
    await this.changeFolder(this.needs.api.renameFile({ ...place, fileId: key, ...names })).catch(cause => {
      throw new ShareDirRenameFailedError(cause, messageOf(cause) || translate('重命名失败'));
    });
    this.needs.onGroupFileRenamed({ key, name: newName, isDir: false, parentKey: place.pdirKey });
  };

  deleteFiles = async (files: readonly NamedFile[]): Promise<void> => {
    const { place } = this.opened;
    if (!place) throw new ShareDirDeleteFailedError(undefined, translate('未在详情视图'));
    await this.changeFolder(this.needs.api.deleteFiles({ ...place, files })).catch(cause => {
      const left = this.opened.stillIn(place, files);
      // Only the answer got lost, or somebody else was quicker.
      if (!left.length) return;
      // Somebody was quicker with a part of them, and the service has refused them all.
      if (isGone(cause) && left.length < files.length) return this.deleteFiles(left);
      throw new ShareDirDeleteFailedError(cause, messageOf(cause) || translate('移除失败'));
    });
  };

  /** Copies them into a folder of the drive. */
  saveToCloud = async (
    files: readonly DownloadItem[],
    dstPdirKey: string,
    dstPpdirKey: string,
  ): Promise<void> => {
    const { place } = this.opened;
    if (!place) throw new ShareDirCopyToHarbelFailedError(undefined, translate('未在详情视图'));
    await this.needs.awaitSaves(files);
    await this.needs.api.copyToHarbel({ ...place, files, dstPdirKey, dstPpdirKey }).catch(cause => {
      throw new ShareDirCopyToHarbelFailedError(cause, messageOf(cause) || translate('保存到Harbel失败'));
    });
  };

  dispose(): void {
    this.list.dispose();
  }

  private get groups(): readonly ShareDirGroup[] {
    return this.needs.store.getState().shareDir.items;
  }

  /** The files go first. What failed ends it. False when it was given up before anything was copied. */
  private async copyFromHarbel(
    items: readonly DiskItem[],
    target: ShareDirTarget,
    signal?: AbortSignal,
  ): Promise<boolean> {
    await this.needs.awaitSaves(items);
    if (signal?.aborted) return false;
    try {
      for (const request of buildShareDirCopyRequests(items, target))
        await this.needs.api.copyFromHarbel(request);
      return true;
    } catch (cause) {
      throw new ShareDirCopyFailedError(cause);
    }
  }

  // What failed may have been done all the same, and only the answer got lost: the lists are read anew in any case.

  private async changeList(command: Promise<void>): Promise<void> {
    try {
      await command;
      this.list.noteChange();
    } catch (error) {
      this.list.noteChange();
      await this.list.refreshInBackground();
      throw error;
    }
  }

  /** What was done is done, also when the folder can't be listed after it, which it tells by itself. */
  private async changeFolder(command: Promise<void>): Promise<void> {
    await command.finally(() => this.refreshDetail().catch(noteFailure));
  }
}

const noteFailure = (error: unknown) => log.warn('[ShareDirService] 刷新失败（不影响结果）', error);
