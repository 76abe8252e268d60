import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { Browser, findChromium } from '../shell/chromium/browser';
import type { Protocol, Session } from '../shell/chromium/protocol';

/** A browser without windows, for tests of one part of the shell. */
export class TestBrowser {
  private constructor(
    private readonly browser: Browser,
    private readonly profile: string,
  ) {}

  static async start(switches: Record<string, string> = {}): Promise<TestBrowser> {
    const profile = mkdtempSync(path.join(tmpdir(), 'harbel-browser-'));
    const browser = await Browser.start(findChromium()!, {
      profile,
      crashFolder: profile,
      headless: true,
      switches: new Map(Object.entries(switches).map(([name, value]) => [name, [value]])),
    });
    return new TestBrowser(browser, profile);
  }

  get protocol(): Protocol {
    return this.browser.protocol;
  }

  async openPage(url: string, prepare: (session: Session) => Promise<void>): Promise<Session> {
    const { browser } = this.protocol;
    const { targetId } = await browser.send<{ targetId: string }>('Target.createTarget', {
      url: 'about:blank',
    });
    const { sessionId } = await browser.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    const session = this.protocol.session(sessionId);
    await session.send('Page.enable');
    await prepare(session);
    const loaded = new Promise<void>(resolve => session.on('Page.loadEventFired', () => resolve()));
    await session.send('Page.navigate', { url });
    await loaded;
    return session;
  }

  async close(): Promise<void> {
    await this.browser.stop();
    rmSync(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }
}
