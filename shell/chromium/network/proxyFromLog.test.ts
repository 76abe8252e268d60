import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { TestBrowser } from '../../../e2e/testBrowser';
import { Extension } from '../extension';
import { FetchDispatcher } from './fetch';
import { BrowserSession } from './session';

test('the browser tells what a script has chosen for an address', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-desktop-'));
  writeFileSync(path.join(folder, 'kioslaverc'), '[Proxy Settings]\nProxyType=2\n');
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'KDE');
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  const script = `function FindProxyForURL(url, host) {
    return host === 'inside.example' ? 'DIRECT' : 'PROXY 127.0.0.1:9; SOCKS5 127.0.0.1:8; DIRECT';
  }`;
  const browser = await TestBrowser.start({
    'proxy-pac-url': `data:application/x-ns-proxy-autoconfig;base64,${Buffer.from(script).toString('base64')}`,
  });
  onTestFinished(() => browser.close());
  const extension = new Extension(path.join(import.meta.dirname, '../../extension'));
  const session = new BrowserSession({ extension, fetch: new FetchDispatcher(console) });
  await extension.start(browser.protocol);

  await expect(session.resolveProxy('https://cloud.example/')).rejects.toThrow();
  expect(
    await Promise.all(['https://cloud.example', 'https://inside.example'].map(url => session.findProxy(url))),
  ).toEqual(['PROXY 127.0.0.1:9;SOCKS5 127.0.0.1:8;DIRECT', 'DIRECT']);
});
