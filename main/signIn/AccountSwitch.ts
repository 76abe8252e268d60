import type { Point, Shell, ShellPage } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { DirectoryCache } from '../diskCache/DirectoryCache';
import { createMainLogger } from '../log/logger';
import type { NativeEdit } from '../nativeOpen/NativeEdit';
import type { WebRequestProxy } from '../network/WebRequestProxy';
import type { DownloadStartQueue } from '../transfer/DownloadStartQueue';

const log = createMainLogger('main');

interface AccountSwitchNeeds {
  shell: Shell;
  credentials: CredentialStore;
  directoryCache: DirectoryCache;
  downloadStartQueue: DownloadStartQueue;
  nativeEdit: NativeEdit;
  webRequests: WebRequestProxy;
  openSignInWindow(signedIn: (position?: Point) => void): void;
  openMainWindow(position?: Point): void;
}

/** Leads from one account through the sign-in window to another, or back. */
export class AccountSwitch {
  private switching = false;
  /** They outlived their account, and must not see the folders of the next one. */
  private readonly stalePages = new WeakSet<ShellPage>();

  constructor(private readonly needs: AccountSwitchNeeds) {}

  isSwitching(): boolean {
    return this.switching;
  }

  pageMayUseDirectoryCache(page: ShellPage): boolean {
    return !this.switching && !this.stalePages.has(page);
  }

  startAccountSwitch(): void {
    if (this.switching) {
      log.warn('[startAccountSwitch] 已在切换账号流程中，忽略重入');
      return;
    }
    this.switching = true;
    const { shell, downloadStartQueue, nativeEdit, webRequests } = this.needs;
    downloadStartQueue.reset();
    this.resetDirectoryCache();
    shell.session
      .clearCookies()
      .catch(error => log.error('[startAccountSwitch] 清除 session 数据失败:', error));
    webRequests.forgetSessionToken();
    nativeEdit.disposeNativeEdit();
    for (const window of shell.windows.all()) window.close();
    this.needs.openSignInWindow(position => {
      this.finishAccountSwitch();
      this.needs.openMainWindow(position);
    });
  }

  finishAccountSwitch(): void {
    if (!this.switching) return;
    for (const page of this.needs.shell.app.pages()) this.stalePages.add(page);
    this.switching = false;
  }

  /** The sign-in window was closed without a sign-in. */
  cancelAccountSwitch(): void {
    this.finishAccountSwitch();
    if (this.needs.credentials.loadCredential()) {
      log.info('[account-switch] 已取消，恢复原账号主窗口');
      this.needs.openMainWindow();
    } else {
      this.needs.shell.app.quit();
    }
  }

  private resetDirectoryCache(): void {
    const { database } = this.needs.directoryCache;
    if (!database) return;
    try {
      database.resetDiskCache();
      log.info('[startAccountSwitch] SQLite 磁盘缓存已清空');
    } catch (error) {
      log.error('[startAccountSwitch] 清空 SQLite 缓存失败:', error);
    }
  }
}
