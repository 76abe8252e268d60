import type { Config } from '../../common/config';
import type { CredentialStore } from '../account/CredentialStore';
import { createMainLogger } from '../log/logger';
import type { WebRequestProxy } from '../network/WebRequestProxy';
import type { SettingsStore } from '../settings/SettingsStore';
import type { MainWindow } from '../windows/MainWindow';
import type { AccountSignals } from './AccountSignals';
import { AccountSwitch } from './AccountSwitch';
import { registerAuthHandlers } from './authHandlers';
import { CredentialKeeper } from './CredentialKeeper';
import type { SignInWindowNeeds } from './createSignInWindow';
import { registerIndependentPasswordHandlers } from './independentPasswordHandlers';
import { SignIn } from './SignIn';
import { SignInCapture } from './SignInCapture';
import { restoreSignInCookies } from './signInCookies';
import { YelkSignInWindow } from './YelkSignInWindow';

interface SignInRoomNeeds extends SignInWindowNeeds {
  config: Config;
  credentials: CredentialStore;
  settings: SettingsStore;
  account: AccountSignals;
  mainWindow: MainWindow;
  webRequests: WebRequestProxy;
}

const log = createMainLogger('main');

/** Joins what signs people in, and what changes the account. */
export function createSignIn(needs: SignInRoomNeeds) {
  const { shell, registry, config, credentials, settings, account, mainWindow } = needs;
  const keeper = new CredentialKeeper({
    credentials,
    dialogs: shell.dialogs,
    language: () => settings.getLanguage(),
  });
  const yelkSignInWindow = new YelkSignInWindow({ ...needs, keeper });
  const signIn = new SignIn({
    ...needs,
    capture: new SignInCapture({ registry, session: shell.session, keeper, config }),
    yelkSignInWindow,
    isSwitchingAccount: () => accountSwitch.isSwitching(),
  });
  const accountSwitch = new AccountSwitch({
    ...needs,
    openSignInWindow: (signedIn, position) => signIn.openSignInWindow(signedIn, position),
    openMainWindow: previous => mainWindow.openMainWindow({ previous }),
    emptyMainWindow: () => mainWindow.empty(),
  });
  /** It keeps none on the disk. */
  const giveBrowserCookies = () => {
    const credential = credentials.loadCredential();
    if (!credential) return;
    restoreSignInCookies(shell.session, config, credential).catch(error =>
      log.warn("the account's cookies are missing:", error),
    );
  };
  account.began.on(giveBrowserCookies);
  return {
    signIn,
    accountSwitch,
    giveBrowserCookies,
    serve(): void {
      registerAuthHandlers({ ...needs, signIn, yelkSignInWindow, accountSwitch });
      registerIndependentPasswordHandlers(needs);
    },
  };
}
