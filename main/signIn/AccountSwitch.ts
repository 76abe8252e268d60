import type { Point, Shell, ShellPage } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import { createMainLogger } from '../log/logger';
import type { AccountSignals } from './AccountSignals';

const log = createMainLogger('main');

interface AccountSwitchNeeds {
  shell: Shell;
  credentials: CredentialStore;
  account: AccountSignals;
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
    this.needs.account.ended.emit();
    for (const window of this.needs.shell.windows.all()) window.close();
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
