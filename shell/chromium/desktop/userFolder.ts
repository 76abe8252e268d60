import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import path from 'node:path';

const folders = {
  home: { key: '', usual: '' },
  desktop: { key: 'DESKTOP', usual: 'Desktop' },
  documents: { key: 'DOCUMENTS', usual: 'Documents' },
  downloads: { key: 'DOWNLOAD', usual: 'Downloads' },
  pictures: { key: 'PICTURES', usual: 'Pictures' },
};

/** Where programs keep the person's settings. */
export const configFolder = () => process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config');

/** Where the user keeps such things: a name in the system's language, or any other place. */
export function userFolder(name: keyof typeof folders): string {
  const { key, usual } = folders[name];
  const home = homedir();
  try {
    const text = readFileSync(path.join(configFolder(), 'user-dirs.dirs'), 'utf8');
    const named = new RegExp(`^\\s*XDG_${key}_DIR="(.+)"`, 'm').exec(text)?.[1];
    const folder = named && path.resolve(named.replace(/^\$HOME/, () => home));
    // The system names the home folder for one that was removed. Downloads there could become the user's own settings.
    if (folder && folder !== path.resolve(home)) return folder;
  } catch {
    // A system without named folders.
  }
  return path.join(home, usual);
}
