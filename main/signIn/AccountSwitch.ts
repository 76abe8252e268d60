import type { Point, Shell, ShellPage, ShellWindow } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import { createMainLogger } from '../log/logger';
import type { AccountSignals } from './AccountSignals';

const log = createMainLogger('main');

interface AccountSwitchNeeds {
  shell: Shell;
  credentials: CredentialStore;
  account: AccountSignals;
  openSignInWindow(signedIn: (signInWindow: ShellWindow) => void, position?: Point): ShellPage;
  openMainWindow(previous?: ShellWindow): void;
  /** Ends its pages. The window itself still has something to show. */
  emptyMainWindow(): ShellWindow | undefined;
}

/** Leads from one account through the sign-in window to another, or back. */
export class AccountSwitch {
  private switching = false;
  /** Pages that have outlived their account: they must not see the folders of the next one. */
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
    this.needs.account.ended.emit();
    const { shell } = this.needs;
    const emptied = this.needs.emptyMainWindow();
    for (const window of shell.windows.all()) if (window !== emptied) window.close();
    const signInPage = this.needs.openSignInWindow(signInWindow => {
      this.finishAccountSwitch();
      this.needs.openMainWindow(signInWindow);
    }, emptied?.bounds);
    const signInWindow = shell.windows.of(signInPage);
    signInWindow?.readyToShow.once(() => emptied && signInWindow.replace(emptied));
    // Somebody may close it before it has shown anything.
    signInWindow?.closed.once(() => emptied?.close());
  }

  finishAccountSwitch(): void {
    if (!this.switching) return;
    for (const page of this.needs.shell.app.pages()) this.stalePages.add(page);
    this.switching = false;
  }

  /** The sign-in window was closed without a sign-in. */
  cancelAccountSwitch(): void {
    this.finishAccountSwitch();
    const credential = this.needs.credentials.loadCredential();
    if (credential) {
      log.info('[account-switch] 已取消，恢复原账号主窗口');
      this.needs.account.began.emit(credential.uid);
      this.needs.openMainWindow();
    } else {
      this.needs.shell.app.quit();
    }
  }
}
