import {
  accessSync,
  chmodSync,
  constants,
  type Dirent,
  mkdirSync,
  readdirSync,
  rmSync,
  statSync,
} from 'node:fs';
import path from 'node:path';
import { isDraft } from './writeFileWhole';

/** Makes the client's own folder, or fails when nothing can be kept there. Only its owner may look into it. */
export function prepareUserData(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK);
  const { mode, uid } = statSync(folder);
  // One that everybody may write to, such as /tmp, has been named by mistake.
  if (uid === process.getuid?.() && !(mode & constants.S_IWOTH)) chmodSync(folder, 0o700);
}

/** What is left of writes that were killed on the way. Another client must not be at work in the folder. */
export function removeOldDrafts(folder: string): void {
  for (const { parentPath, name } of [folder, ...foldersIn(folder)].flatMap(list)) {
    if (!isDraft(name)) continue;
    try {
      rmSync(path.join(parentPath, name), { force: true });
    } catch {} // Another user's, such as of a client that was started by root
  }
}

const foldersIn = (folder: string) =>
  list(folder)
    .filter(entry => entry.isDirectory())
    .map(({ name }) => path.join(folder, name));

function list(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return []; // Another user's; whoever needs it says so.
  }
}
