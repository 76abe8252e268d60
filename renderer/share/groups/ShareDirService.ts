import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import type { AppStore } from '../../foundation/store/appState';
import type { ShareDirCopyRequest, ShareDirEntry, ShareDirGroup } from '../records';
import { shareDirActions } from '../shareDirSlice';
import { OpenShareDir } from './OpenShareDir';
import type { ShareDirApi } from './ShareDirApi';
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
}

const log = createLogger('shareDir');

export const shareDirServiceToken = createServiceToken<ShareDirService>('ShareDirService');

/** The account's share groups, and the one that is open. Screens see both in the store's `shareDir` slice. */
export class ShareDirService {
  private readonly list: ShareDirList;
  private readonly opened: OpenShareDir;

  constructor(private readonly needs: ShareDirServiceNeeds) {
    this.list = new ShareDirList(needs);
    this.opened = new OpenShareDir({ ...needs, onGone: () => void this.list.refreshInBackground() });
  }

  loadShareDirs = () => this.list.load();
  forceRefreshShareDirs = () => this.list.forceRefresh();

  openShareDir = (group: ShareDirGroup) => this.opened.open(group);
  openSubDir = (key: string, name: string) => this.opened.enter(key, name);
  jumpToPathIndex = (index: number) => this.opened.jumpTo(index);
  refreshDetail = () => this.opened.refresh();
  exitDetail = () => void this.needs.store.dispatch(shareDirActions.detailReset());

  async createShareDir(dirName: string): Promise<void> {
    await this.needs.api.createShareDir({ dirName }).catch(cause => {
      throw new ShareDirCreateFailedError(cause);
    });
    this.list.noteChange();
    await this.refreshed(() => this.list.forceRefresh());
  }

  /** From a member it means leaving. The caller loads the list anew. */
  async dissolveShareDir(
    dirKey: string,
    pdirKey: string,
    shareRootDirUin: number,
    shareRootDirKey: string,
  ): Promise<void> {
    const { api, store } = this.needs;
    await api.dissolveShareDir({ dirKey, pdirKey, shareRootDirUin, shareRootDirKey }).catch(cause => {
      throw new ShareDirDissolveFailedError(cause);
    });
    this.list.noteChange();
    store.dispatch(shareDirActions.reset());
  }

  async copyFromHarbel(request: ShareDirCopyRequest): Promise<void> {
    await this.needs.api.copyFromHarbel(request).catch(cause => {
      throw new ShareDirCopyFailedError(cause);
    });
  }

  async renameFile({ key, name }: ShareDirEntry, newName: string): Promise<void> {
    const { place } = this.opened;
    if (!place) throw new ShareDirRenameFailedError(undefined, translate('未在详情视图'));
    const { root, ...folder } = place;
    const names = { srcFilename: name, dstFilename: newName };
    await this.needs.api.renameFile({ ...folder, fileId: key, ...names, ...root }).catch(cause => {
      throw new ShareDirRenameFailedError(cause, messageOf(cause) || translate('重命名失败'));
    });
    await this.refreshed(this.refreshDetail);
  }

  async deleteFiles(entries: readonly ShareDirEntry[]): Promise<void> {
    const { place } = this.opened;
    if (!place) throw new ShareDirDeleteFailedError(undefined, translate('未在详情视图'));
    const { root, ...folder } = place;
    await this.needs.api.deleteFiles({ fileList: filesOf(entries, folder), ...root }).catch(cause => {
      throw new ShareDirDeleteFailedError(cause, messageOf(cause) || translate('移除失败'));
    });
    await this.refreshed(this.refreshDetail);
  }

  /** Copies them into a folder of the drive. */
  async saveToCloud(
    entries: readonly ShareDirEntry[],
    dstPdirKey: string,
    dstPpdirKey: string,
  ): Promise<void> {
    const { place } = this.opened;
    if (!place) throw new ShareDirCopyToHarbelFailedError(undefined, translate('未在详情视图'));
    const { root, ...folder } = place;
    const request = {
      srcPdirKey: folder.pdirKey,
      srcPpdirKey: folder.ppdirKey,
      fileList: filesOf(entries, folder),
      dstPdirKey,
      dstPpdirKey,
      ...root,
    };
    await this.needs.api.copyToHarbel(request).catch(cause => {
      throw new ShareDirCopyToHarbelFailedError(cause, messageOf(cause) || translate('保存到Harbel失败'));
    });
  }

  dispose(): void {
    this.list.dispose();
  }

  /** What was done is done, whether or not the list knows it already. The list tells by itself why not. */
  private async refreshed(refresh: () => Promise<unknown>): Promise<void> {
    await refresh().catch(error => log.warn('[ShareDirService] 操作已生效，但刷新失败', error));
  }
}

const filesOf = (entries: readonly ShareDirEntry[], folder: { pdirKey: string; ppdirKey: string }) =>
  entries.map(({ key, name }) => ({ ...folder, fileId: key, filename: name }));
