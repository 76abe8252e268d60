import { homedir } from 'node:os';
import path from 'node:path';

/** Where the client keeps its own data. "Harbel" is the folder of the previous client, which gets removed. */
export function userDataFolder(): string {
  return path.join(applicationData(), 'HarbelDesktop');
}

/** Where the system keeps what applications know of this user. */
export function applicationData(): string {
  if (process.platform === 'win32' && process.env.APPDATA) return process.env.APPDATA;
  if (process.platform === 'darwin') return path.join(homedir(), 'Library/Application Support');
  return process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config');
}
