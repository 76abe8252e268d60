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
