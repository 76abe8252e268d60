import type { Cloud } from '../Cloud';
import { refuse } from '../route';
import type { DriveNode } from '../store/NodeTable';

/** For whom an address was made, and of which file. */
export interface Reader {
  uid: number;
  key: string;
  /** The file isn't in the account's own drive: the right to read it may end at any time. */
  guest?: true;
  /** The file is in the safe box, and the address as good as this unlock. */
  unlock?: string;
}

export const readerOf = (
  uid: number,
  { key, uid: owner, share_group }: DriveNode,
  unlock?: string,
): Reader => ({
  uid,
  key,
  ...((owner !== uid || share_group) && { guest: true }),
  ...(unlock && { unlock }),
});

export const gone = () => refuse(403, '链接已失效，请重新打开');

export function mayStillRead({ uid, key, guest, unlock }: Reader, { store }: Cloud): boolean {
  if (unlock) return store.unlocks.use(unlock);
  if (guest) return store.rights.find('read', uid, key) !== undefined;
  // It may have been moved into the safe box since.
  return !store.nodes.get(key)?.in_safe_box;
}
