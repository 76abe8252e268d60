import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';

/** Where the user wants downloads: a name in the system's language, or any other place. */
export function downloadsFolder(): string {
  const home = homedir();
  const config = process.env.XDG_CONFIG_HOME || path.join(home, '.config');
  try {
    const text = readFileSync(path.join(config, 'user-dirs.dirs'), 'utf8');
    const named = /^\s*XDG_DOWNLOAD_DIR="(.+)"/m.exec(text)?.[1];
    if (named) return path.resolve(named.replace(/^\$HOME/, () => home));
  } catch {
    // A system without named folders.
  }
  return path.join(home, 'Downloads');
}
