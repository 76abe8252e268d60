import { isLocalHost } from '../../common/hosts';
import type { ShellSystem } from '../../shell/types';

/** A service on this machine can be reached without any network. */
export function isServiceOnline(system: Pick<ShellSystem, 'online'>, siteAddress: string): boolean {
  const { hostname } = new URL(siteAddress);
  return system.online || isLocalHost(hostname) || /^127\.[\d.]+$/.test(hostname);
}
