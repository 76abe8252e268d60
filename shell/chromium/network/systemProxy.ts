import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { wildcard } from './wildcard';

/** Desktops that keep their proxy in the settings database; the browser reads it there as well. */
const desktopsWithSettings = /gnome|unity|cinnamon|pantheon|deepin|ukui/i;

/**
 * The proxy that the system has for an address, as the browser finds it: the desktop's, else the environment's. Fails
 * where only the browser can find it.
 */
export async function systemProxy(url: string): Promise<string> {
  if (process.platform !== 'linux') throw new Error('The proxy is in the settings of the system');
  const { protocol, hostname } = new URL(url);
  const scheme = protocol === 'http:' ? 'http' : 'https';
  if (/kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '') && (await hasProxyInKde()))
    throw new Error('The proxy is in the settings of the desktop');
  if (desktopsWithSettings.test(process.env.XDG_CURRENT_DESKTOP ?? '')) {
    const settings = await desktopSettings();
    if (settings('', 'mode') === 'auto') throw new Error('The proxy is chosen by a script');
    if (settings('', 'mode') === 'manual') {
      const ignored = settings('', 'ignore-hosts').match(/[^[\]', ]+/g) ?? [];
      if (ignored.some(pattern => wildcard(pattern).test(hostname))) return 'DIRECT';
      for (const [group, word] of [[scheme, 'PROXY'] as const, ['socks', 'SOCKS5'] as const]) {
        const host = settings(group, 'host');
        if (host) return `${word} ${host}:${settings(group, 'port')}`;
      }
      return 'DIRECT';
    }
  }
  const proxy = environment('all_proxy') || environment(`${scheme}_proxy`);
  const ignored = environment('no_proxy')
    .split(',')
    .map(pattern => pattern.trim());
  if (!proxy || ignored.some(pattern => pattern && wildcard(`*${pattern}`).test(hostname))) return 'DIRECT';
  return toRule(proxy);
}

function environment(name: string): string {
  return process.env[name] ?? process.env[name.toUpperCase()] ?? '';
}

function toRule(address: string): string {
  const [, scheme = 'http', rest = ''] = /^(?:(\w+):\/\/)?(?:[^@/]*@)?([^/]*)/.exec(address) ?? [];
  const [word, port] = {
    https: ['HTTPS', 443],
    socks4: ['SOCKS', 1080],
    socks5: ['SOCKS5', 1080],
    socks: ['SOCKS5', 1080],
  }[scheme] ?? ['PROXY', 80];
  return `${word} ${/:\d+$/.test(rest) ? rest : `${rest}:${port}`}`;
}

/** Its settings have many forms, which the browser reads. */
async function hasProxyInKde(): Promise<boolean> {
  const folder = process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config');
  const settings = await readFile(path.join(folder, 'kioslaverc'), 'utf8').catch(() => '');
  return /^ProxyType=[1-4]/m.test(settings);
}

async function desktopSettings(): Promise<(group: string, key: string) => string> {
  const schema = 'org.gnome.system.proxy';
  const { stdout } = await promisify(execFile)('gsettings', ['list-recursively', schema]).catch(() => ({
    stdout: '',
  }));
  return (group, key) => {
    const start = `${schema}${group && `.${group}`} ${key} `;
    const line = stdout.split('\n').find(line => line.startsWith(start));
    return line?.slice(start.length).replace(/^'(.*)'$/, '$1') ?? '';
  };
}
