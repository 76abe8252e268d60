export interface AlbumGroup {
  groupId: number;
  groupName: string;
  totalCount: number;
  picCount: number;
  videoCount: number;
  coverUrl: string;
  topFlag: boolean;
}

/** A photo or video of the library. */
export interface AlbumPhoto {
  /** Made once, as long lists ask for it again and again. */
  key: string;
  fileId: string;
  filename: string;
  fileSize: number;
  thumbUrl: string;
  width: number;
  height: number;
  ctime: number;
  pdirKey: string;
  ppdirKey?: string;
  takeTime?: number;
}

/** What names a photo. The same file under two folders is two photos. */
export type PhotoId = Pick<AlbumPhoto, 'fileId' | 'pdirKey'>;

export const photoKey = ({ fileId, pdirKey }: PhotoId): string => `${fileId}:${pdirKey}`;

/** What no calendar has any more, in milliseconds. */
const endOfTime = 8.64e15;

/** When it was taken, as far as anybody knows. Lists begin with the newest, and end with those that have no date. */
export function photoTime({ takeTime, ctime }: AlbumPhoto): number {
  const time = takeTime ?? ctime;
  return Math.abs(time) <= endOfTime ? time : 0;
}

/** Thumbnail addresses may change with every answer; they alone are no reason to draw a photo again. */
const comparedFields = [
  'fileId',
  'filename',
  'fileSize',
  'width',
  'height',
  'ctime',
  'pdirKey',
  'takeTime',
] as const;

export const isSameAlbumPhoto = (one: AlbumPhoto, other: AlbumPhoto): boolean =>
  comparedFields.every(field => one[field] === other[field]);
