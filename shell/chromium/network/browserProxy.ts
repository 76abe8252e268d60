import { isLoopback } from '../../loopback';
import type { ProxyLogin, ProxyRule } from '../../types';
import type { Extension } from '../extension';
import { systemProxy } from './systemProxy';

const proxyWords = { http: 'PROXY', https: 'HTTPS', socks4: 'SOCKS', socks5: 'SOCKS5' };

/** The proxy of everything that the browser sends. */
export class BrowserProxy {
  private rule: ProxyRule = { kind: 'system' };
  private loginFor: (proxy: { host: string; port: number }) => ProxyLogin | undefined = () => undefined;

  constructor(private readonly extension: Extension) {
    extension.told.on((name, value) => {
      if (name !== 'proxyLogin') return;
      const { requestId, host, port } = value as { requestId: string; host: string; port: number };
      void extension.call('answerLogin', requestId, this.loginFor({ host, port }) ?? null);
    });
    // One that is installed anew begins with the system's proxy.
    extension.lost.on(() => void this.set(this.rule).catch(() => {}));
  }

  async set(rule: ProxyRule): Promise<void> {
    const applied = this.extension.call(
      'setProxy',
      rule.kind === 'fixed'
        ? {
            mode: 'fixed_servers',
            rules: { singleProxy: { scheme: rule.scheme, host: rule.host, port: rule.port } },
          }
        : { mode: rule.kind },
    );
    // That is how the browser begins: the first window needn't wait for the extension.
    if (rule.kind === 'system' && this.rule.kind === 'system') {
      applied.catch(() => {}); // told by the first request
      return;
    }
    await applied;
    this.rule = rule;
  }

  answerLogin(answer: (proxy: { host: string; port: number }) => ProxyLogin | undefined): void {
    this.loginFor = answer;
  }

  async resolve(url: string): Promise<string> {
    if (isLoopback(new URL(url).hostname)) return 'DIRECT';
    const { levelOfControl } = await this.extension.evaluate<{ levelOfControl: string }>(
      'chrome.proxy.settings.get({})',
    );
    if (levelOfControl === 'not_controllable') throw new Error('A policy of the browser chooses the proxy');
    const { rule } = this;
    if (rule.kind === 'direct') return 'DIRECT';
    if (rule.kind === 'system') return systemProxy(url);
    return `${proxyWords[rule.scheme]} ${rule.host}:${rule.port}`;
  }
}
