import { channels } from '../../bridge/channels';
import type { CredentialStore } from '../account/CredentialStore';
import { record, text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import type { AccountSignals } from './AccountSignals';
import type { AccountSwitch } from './AccountSwitch';
import type { SignIn } from './SignIn';
import type { YelkSignInWindow } from './YelkSignInWindow';

interface AuthHandlerNeeds {
  registry: BridgeRegistry;
  credentials: CredentialStore;
  account: AccountSignals;
  accountSwitch: AccountSwitch;
  signIn: SignIn;
  yelkSignInWindow: YelkSignInWindow;
}

/** Serves the signed-in account. */
export function registerAuthHandlers(needs: AuthHandlerNeeds): void {
  const { registry, credentials } = needs;

  registry.handle(channels.auth.getCurrentUser, () => null);
  registry.handle(channels.auth.getCredential, () => credentials.loadCredential());
  registry.handle(channels.auth.saveCredential, (_page, credential) => {
    const fields = Object.entries(record(credential)).filter(([, value]) => typeof value === 'string');
    const { uid, uidKey, ...others } = Object.fromEntries(fields) as Record<string, string>;
    if (!uid || !uidKey) throw new Error('A credential needs a user id and a session key');
    credentials.saveCredential({ ...others, uid, uidKey });
    return true;
  });
  registry.handle(channels.auth.clearCredential, () => {
    needs.account.ended.emit();
    credentials.clearCredential();
    return true;
  });
  registry.handle(channels.auth.logout, () => {
    needs.accountSwitch.startAccountSwitch();
    credentials.clearCredential();
  });
  registry.handle(channels.auth.openYelkLogin, (_page, address) =>
    needs.yelkSignInWindow.openYelkLogin(text(address), () => needs.signIn.currentHandOver()),
  );
}
