import type { Point, ShellPage, ShellWindow } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { AccountSignals } from './AccountSignals';
import { createSignInWindow, type SignInWindowNeeds } from './createSignInWindow';
import type { SignInCapture } from './SignInCapture';
import type { YelkSignInWindow } from './YelkSignInWindow';

interface SignInNeeds extends SignInWindowNeeds {
  credentials: CredentialStore;
  capture: SignInCapture;
  yelkSignInWindow: YelkSignInWindow;
  account: AccountSignals;
  isSwitchingAccount(): boolean;
}

/** Opens the sign-in window and hands over to the main window. */
export class SignIn {
  private handOver: (() => void) | null = null;

  constructor(private readonly needs: SignInNeeds) {}

  /** Ends the sign-in that is going on, for whoever has captured a credential; null while there is none. */
  currentHandOver(): (() => void) | null {
    return this.handOver;
  }

  /** The callback gets the window, which is to stay until the next one has drawn. */
  openSignInWindow(signedIn: (signInWindow: ShellWindow) => void, position?: Point): ShellPage {
    const { shell, capture, yelkSignInWindow, isSwitchingAccount } = this.needs;
    const created = createSignInWindow(this.needs, position);
    const { window, page } = created;

    const signInHandOver = () => {
      if (this.handOver !== signInHandOver) return;
      this.handOver = null;
      const credential = this.needs.credentials.loadCredential();
      if (credential) this.needs.account.began.emit(credential.uid);
      yelkSignInWindow.closeYelkLoginWindow();
      signedIn(window);
    };
    this.handOver = signInHandOver;
    capture.installAuthInterceptor(created, signInHandOver);

    window.closed.once(() => {
      if (this.handOver === signInHandOver) this.handOver = null;
      if (!shell.windows.all().length && !isSwitchingAccount()) shell.app.quit();
    });
    return page;
  }
}
