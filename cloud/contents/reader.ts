import type { Cloud } from '../Cloud';
import type { DriveNode } from '../store/NodeTable';

/** For whom an address was made, and of which file. */
export interface Reader {
  uid: number;
  key: string;
  /** The file isn't in the account's own drive: the right to read it may end at any time. */
  guest?: true;
}

export const readerOf = (uid: number, { key, uid: owner, share_group }: DriveNode): Reader => ({
  uid,
  key,
  ...((owner !== uid || share_group) && { guest: true }),
});

export const mayStillRead = ({ uid, key, guest }: Reader, { store }: Cloud): boolean =>
  !guest || store.rights.find('read', uid, key) !== undefined;
