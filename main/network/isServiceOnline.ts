import { isLoopback } from '../../shell/loopback';
import type { ShellSystem } from '../../shell/types';

/** A service on this machine can be reached without any network. */
export function isServiceOnline(system: Pick<ShellSystem, 'online'>, siteAddress: string): boolean {
  return system.online || isLoopback(new URL(siteAddress).hostname);
}
