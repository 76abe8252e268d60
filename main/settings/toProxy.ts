import type { ProxySettings } from '../../common/settings';
import { record, textOrNothing } from '../bridge/checked';

/** Pages can send anything, and a person can write anything into the settings file. */
export function toProxy(value: unknown): ProxySettings {
  const { type, host, port, username, password } = record(value);
  if (type !== 'none' && type !== 'http' && type !== 'socks5') throw new Error(`Unknown proxy type: ${type}`);
  const proxy: ProxySettings = {
    type,
    host: textOrNothing(host) ?? '',
    port: Number(port) || 0,
    username: textOrNothing(username) ?? '',
    password: textOrNothing(password) ?? '',
  };
  if (type !== 'none' && !canBeReached(proxy)) throw new Error('No proxy has such an address');
  return proxy;
}

/** An address that isn't there yet may still be typed. */
function canBeReached({ host, port }: Pick<ProxySettings, 'host' | 'port'>): boolean {
  const name = host.trim() || 'localhost';
  return !/[\s/\\?#@]/.test(name) && URL.canParse(`http://${name}:${port}`);
}
