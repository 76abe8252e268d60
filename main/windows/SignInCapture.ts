import { channels } from '../../bridge/channels';
import type { BridgeRegistry } from '../bridge/registry';
import type { CredentialStore } from '../core/CredentialStore';
import type { PageWindow } from './createPageWindow';

/** Takes the credential out of a sign-in and saves it. */
export class SignInCapture {
  private waiting: (PageWindow & { completed(): void }) | null = null;

  constructor(registry: BridgeRegistry, credentials: CredentialStore) {
    registry.listen(channels.auth.loginComplete, (page, result) => {
      const { uid, uidKey } = Object(result);
      const { waiting } = this;
      if (!waiting || waiting.page !== page || !isText(uid) || !isText(uidKey)) return;
      this.waiting = null;
      credentials.saveCredential({ uid, uidKey });
      waiting.window.hide();
      waiting.completed();
    });
  }

  /** Calls back once, when a sign-in in this window has ended. */
  installAuthInterceptor({ window, page }: PageWindow, completed: () => void): void {
    this.waiting = { window, page, completed };
  }

  /** Signs in at an outside provider, in a window of its own; then calls the hand-over that is current by then. */
  async openYelkLogin(_address: string, _handOver: () => (() => void) | null): Promise<void> {}

  /** The window of an outside provider, if one is open. */
  closeYelkLoginWindow(): void {}
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
