import type { Store } from '../store/Store';

/** An account's main folder, or that of its safe box. */
export interface Top {
  uid: number;
  main: string;
}

/** The key of the folder at a path that begins at the top one. It is made if it isn't there. */
export function folderAt({ uid, main }: Top, path: string, { drive, nodes }: Store): string {
  const right = nodes.get(main)?.in_safe_box ? 'safe' : 'add';
  return path
    .split('/')
    .filter(Boolean)
    .reduce((above, name) => drive.createFolder(uid, above, name, right).key, main);
}
