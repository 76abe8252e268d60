import { afterEach, expect, test, vi } from 'vitest';
import { systemProxy } from './systemProxy';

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
    for (const name of ['XDG_CURRENT_DESKTOP', 'http_proxy', 'https_proxy', 'all_proxy', 'no_proxy']) {
      vi.stubEnv(name, undefined);
      vi.stubEnv(name.toUpperCase(), undefined);
    }
    for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
    expect(await systemProxy(url)).toBe(proxy);
  });
}
