import type { Account } from '../store/AccountTable';
import type { Store } from '../store/Store';

/** The key of the folder at a path that begins at the main folder. It is made if it isn't there. */
export const folderAt = ({ uid, main }: Account, path: string, { drive }: Store): string =>
  path
    .split('/')
    .filter(Boolean)
    .reduce((above, name) => drive.createFolder(uid, above, name).key, main);
