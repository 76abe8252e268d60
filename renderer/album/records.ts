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

/** The same file under two folders is two photos. */
export const photoKey = ({ fileId, pdirKey }: Pick<AlbumPhoto, 'fileId' | 'pdirKey'>): string =>
  `${fileId}:${pdirKey}`;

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

/** Changes whenever an album comes, goes, or holds another number of photos. */
export const groupsFingerprint = (groups: readonly AlbumGroup[] | null | undefined): string =>
  [...(groups ?? [])]
    .sort((one, other) => one.groupId - other.groupId)
    .map(({ groupId, totalCount }) => `${groupId}:${totalCount}`)
    .join(',');
