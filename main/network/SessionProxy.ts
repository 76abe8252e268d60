import { type ProxySettings, usableProxy } from '../../common/settings';
import type { ProxyLogin, ShellSession } from '../../shell/types';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('transfer-sdk');

/** A proxy with the login that it gets, and no other. */
export interface ProxyCredential extends ProxyLogin {
  host: string;
  port: number;
}

/** The proxy that the pages' requests take, with its login. */
export class SessionProxy {
  private credential: ProxyCredential | null = null;

  constructor(private readonly session: ShellSession) {
    session.answerProxyLogin(proxy => this.loginFor(proxy));
  }

  setProxyCredential(credential: ProxyCredential | null): void {
    this.credential = credential;
  }

  /** Fails when the browser refuses the proxy; then the one before stays. */
  async applySessionProxy(proxy: ProxySettings): Promise<void> {
    const before = this.credential;
    try {
      await this.apply(proxy);
    } catch (error) {
      this.setProxyCredential(before);
      throw error;
    }
  }

  private async apply(proxy: ProxySettings): Promise<void> {
    const { type, host, port, username, password } = usableProxy(proxy);
    if (type === 'none') {
      this.setProxyCredential(null);
      await this.session.setProxy({ kind: 'system' });
      log.info('[TransferSdkManager] defaultSession proxy cleared (system mode)');
      return;
    }
    this.setProxyCredential(username || password ? { host, port, username, password } : null);
    await this.session.setProxy({ kind: 'fixed', scheme: type, host, port });
    log.info('[TransferSdkManager] defaultSession proxy applied, type:', type);
  }

  private loginFor({ host, port }: { host: string; port: number }): ProxyLogin | undefined {
    const { credential } = this;
    if (credential?.port !== port || credential.host.toLowerCase() !== host.toLowerCase()) return undefined;
    return { username: credential.username, password: credential.password };
  }
}
