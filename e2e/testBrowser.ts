import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { Protocol, type Session } from '../shell/chromium/protocol';

/** A browser without windows, for tests of one part of the shell. */
export class TestBrowser {
  private readonly profile = mkdtempSync(path.join(tmpdir(), 'harbel-browser-'));
  private readonly process = spawn(
    'chromium',
    [
      '--headless=new',
      '--no-startup-window',
      '--remote-debugging-pipe',
      '--enable-unsafe-extension-debugging',
      '--disable-background-networking',
      '--allow-file-access-from-files',
      '--no-first-run',
      '--test-type',
      `--user-data-dir=${this.profile}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  readonly protocol = new Protocol(this.process.stdio[3] as Writable, this.process.stdio[4] as Readable);

  async openPage(url: string, prepare?: (session: Session) => Promise<void>): Promise<Session> {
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
    await prepare?.(session);
    const loaded = new Promise<void>(resolve => session.on('Page.loadEventFired', () => resolve()));
    await session.send('Page.navigate', { url });
    await loaded;
    return session;
  }

  async close(): Promise<void> {
    const ended = new Promise(resolve => this.process.once('exit', resolve));
    void this.protocol.browser.send('Browser.close').catch(() => {});
    await ended;
    rmSync(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }
}
