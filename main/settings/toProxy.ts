import { canBeProxy, type ProxySettings } from '../../common/settings';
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
  if (!canBeProxy(proxy)) throw new Error('No proxy has such an address');
  return proxy;
}
