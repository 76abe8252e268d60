import { chmodSync, lstatSync, mkdirSync, rmSync } from 'node:fs';
import path from 'node:path';

/** Makes room for a socket that only this user can reach. */
export function makeSocketFolder(address: string): void {
  const folder = path.dirname(address);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // Where everybody may write, somebody else can have been there first.
  const about = lstatSync(folder);
  if (!about.isDirectory() || about.uid !== process.getuid?.()) throw new Error(`${folder} isn't ours`);
  chmodSync(folder, 0o700);
  rmSync(address, { force: true });
}
