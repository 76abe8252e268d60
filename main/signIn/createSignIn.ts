import type { Config } from '../../common/config';
import type { CredentialStore } from '../account/CredentialStore';
import type { SettingsStore } from '../settings/SettingsStore';
import type { MainWindow } from '../windows/MainWindow';
import type { AccountSignals } from './AccountSignals';
import { AccountSwitch } from './AccountSwitch';
import { CredentialKeeper } from './CredentialKeeper';
import type { SignInWindowNeeds } from './createSignInWindow';
import { SignIn } from './SignIn';
import { SignInCapture } from './SignInCapture';
import { YelkSignInWindow } from './YelkSignInWindow';

interface SignInRoomNeeds extends SignInWindowNeeds {
  config: Config;
  credentials: CredentialStore;
  settings: SettingsStore;
  account: AccountSignals;
  mainWindow: MainWindow;
}

/** Joins what signs people in, and what changes the account. */
export function createSignIn(needs: SignInRoomNeeds) {
  const { shell, registry, config, credentials, settings, mainWindow } = needs;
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
  return { signIn, yelkSignInWindow, accountSwitch };
}
