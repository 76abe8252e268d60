import type { Config } from '../../common/config';
import { collectorsOf } from '../../common/telemetry/collectorsOf';
import type { ShellSession } from '../../shell/types';
import { webAddress } from './webAddress';

const longestMs = 5000;

/** Takes what pages tell collectors, and nobody's cookies. No page waits for it, or hears of a failure. */
export class CollectorPost {
  private readonly underWay = new Set<Promise<void>>();

  constructor(private readonly needs: { session: Pick<ShellSession, 'request'>; config: Config }) {}

  /** Counts of use. */
  sendBeacon(url: string): void {
    const { beaconHost } = this.needs.config;
    if (beaconHost && webAddress(url)?.hostname === beaconHost) void this.send(url);
  }

  /** Of a page that has gone meanwhile. */
  sendReport(url: string, body: string): void {
    if (!collectorsOf(this.needs.config).includes(url.split('?', 1)[0]!)) return;
    const sent = this.send(url, body);
    this.underWay.add(sent);
    void sent.then(() => this.underWay.delete(sent));
  }

  /** Before the host ends. */
  async reportsSent(): Promise<void> {
    await Promise.all(this.underWay);
  }

  private async send(url: string, body?: string): Promise<void> {
    const headers: Record<string, string> = body ? { 'content-type': 'text/plain;charset=UTF-8' } : {};
    const signal = AbortSignal.timeout(longestMs);
    await this.needs.session
      .request({ url, method: 'POST', headers, cookie: null, body, signal, onlyHead: true })
      .catch(() => {});
  }
}
