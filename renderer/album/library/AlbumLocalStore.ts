import { channels } from '../../../bridge/channels';
import type { VdBridge } from '../../../bridge/page/vdBridge';
import { type AlbumGroup, type AlbumPhoto, photoKey } from '../records';

/** "groups" are the albums themselves. */
export type AlbumScope = 'groups' | 'all' | `group:${number}`;

/** What the album page last showed, to be shown while the next list is on its way. */
export interface AlbumSnapshot {
  updatedAt: number;
  /** How many photos the library or the album held. Empty when nobody knew. */
  fingerprint: string;
  finished: boolean;
  offset: number;
  groups?: AlbumGroup[];
  photos?: AlbumPhoto[];
}

const { album } = channels.cache;

interface AlbumLocalStoreNeeds {
  ipc: Pick<VdBridge['ipc'], 'invoke' | 'invokeSync'>;
  /** Without one, nothing is kept. */
  uid: string | undefined;
}

/** The snapshots that the host keeps for an account. Pages do without when it fails. */
export class AlbumLocalStore {
  constructor(private readonly needs: AlbumLocalStoreNeeds) {}

  /** Holds up the page, which can then show it in its first frame. */
  getSnapshot(scope: AlbumScope): AlbumSnapshot | null {
    const { ipc, uid } = this.needs;
    try {
      return uid ? parseAlbumSnapshot(ipc.invokeSync(album.getSnapshot, uid, scope)) : null;
    } catch {
      return null;
    }
  }

  saveSnapshot(scope: AlbumScope, snapshot: Omit<AlbumSnapshot, 'updatedAt'>): void {
    const { ipc, uid } = this.needs;
    // The keys are made anew from the rest: what is kept holds up the page when it is read.
    const photos = snapshot.photos?.map(({ key, ...photo }) => photo);
    const payload = { updatedAt: Date.now(), ...snapshot, ...(photos && { photos }) };
    if (uid) ipc.invoke(album.saveSnapshotAsync, [uid, scope, payload]).catch(() => {});
  }

  /** Without a scope, all of them. */
  deleteSnapshot(...scope: [AlbumScope?]): void {
    const { ipc, uid } = this.needs;
    if (uid) ipc.invoke(album.deleteSnapshotAsync, [uid, ...scope]).catch(() => {});
  }
}

type Check = (value: unknown) => boolean;

const isText: Check = value => typeof value === 'string';
const isNumber: Check = value => typeof value === 'number';
const isFlag: Check = value => typeof value === 'boolean';
const isOptional =
  (check: Check): Check =>
  value =>
    value === undefined || check(value);
const hasFields =
  (fields: Record<string, Check>): Check =>
  value =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries(fields).every(([name, check]) => check((value as Record<string, unknown>)[name]));
const isListOf =
  (check: Check): Check =>
  value =>
    Array.isArray(value) && value.every(check);

const isAlbumGroup = hasFields({
  groupId: isNumber,
  groupName: isText,
  totalCount: isNumber,
  picCount: isNumber,
  videoCount: isNumber,
  coverUrl: isText,
  topFlag: isFlag,
});

const isAlbumPhoto = hasFields({
  fileId: isText,
  filename: isText,
  fileSize: isNumber,
  thumbUrl: isText,
  width: isNumber,
  height: isNumber,
  ctime: isNumber,
  pdirKey: isText,
  ppdirKey: isOptional(isText),
  takeTime: isOptional(isNumber),
});

const isAlbumSnapshot = hasFields({
  updatedAt: isNumber,
  fingerprint: isText,
  finished: isFlag,
  offset: isNumber,
  groups: isOptional(isListOf(isAlbumGroup)),
  photos: isOptional(isListOf(isAlbumPhoto)),
});

/** The whole of it or nothing. */
export function parseAlbumSnapshot(value: unknown): AlbumSnapshot | null {
  if (!isAlbumSnapshot(value)) return null;
  const { updatedAt, fingerprint, finished, offset, groups, photos } = value as AlbumSnapshot;
  return {
    updatedAt,
    fingerprint,
    finished,
    offset,
    ...(groups && { groups }),
    ...(photos && { photos: photos.map(photo => ({ ...photo, key: photoKey(photo) })) }),
  };
}
