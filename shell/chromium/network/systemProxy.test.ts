import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { systemProxy } from './systemProxy';

beforeEach(() => {
  for (const name of ['XDG_CURRENT_DESKTOP', 'http_proxy', 'https_proxy', 'all_proxy', 'no_proxy']) {
    vi.stubEnv(name, undefined);
    vi.stubEnv(name.toUpperCase(), undefined);
  }
});
afterEach(() => vi.unstubAllEnvs());

for (const { environment, url, proxy } of [
  { environment: {}, url: 'https://a.example/', proxy: 'DIRECT' },
  {
    environment: { https_proxy: 'http://ann:pw@proxy:3128/' },
    url: 'https://a.example/',
    proxy: 'PROXY proxy:3128',
  },
  { environment: { https_proxy: 'proxy:3128' }, url: 'http://a.example/', proxy: 'DIRECT' },
  { environment: { ALL_PROXY: 'socks5://proxy' }, url: 'http://a.example/', proxy: 'SOCKS5 proxy:1080' },
  {
    environment: { all_proxy: 'proxy', no_proxy: 'b.example, .example' },
    url: 'http://a.example/',
    proxy: 'DIRECT',
  },
  {
    environment: { all_proxy: 'proxy', no_proxy: 'b.example' },
    url: 'http://a.example/',
    proxy: 'PROXY proxy:80',
  },
]) {
  test(`${url} takes ${proxy} with ${JSON.stringify(environment)}`, async () => {
    for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
    expect(await systemProxy(url)).toBe(proxy);
  });
}

test('a proxy in the settings of KDE is left to the browser', async ({ onTestFinished }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-kde-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'KDE');
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  const ask = (type: number) => {
    writeFileSync(path.join(folder, 'kioslaverc'), `[Proxy Settings]\nProxyType=${type}\n`);
    return systemProxy('https://a.example/');
  };
  expect(await ask(0)).toBe('DIRECT');
  await expect(ask(1)).rejects.toThrow('settings');
});
