/** What a link is to lead to. */
export interface ShareCreateInput {
  fileList: { pdirKey: string; fileId: string }[];
  /** A shared folder names its owner. */
  dirList?: { pdir_key: string; dir_key: string; owner_uin?: number }[];
  /** The ids of notes. */
  noteList?: string[];
  /** 1 invites to a share group. */
  shareType?: number;
  shareName: string;
  /** In seconds; 0 for a link without end. */
  expiredTime?: number;
  /** The extraction code. */
  sharePwd?: string;
}

/** The link just made. */
export interface ShareResult {
  shareKey: string;
  shortUrl: string;
  rawUrl: string;
  shareName: string;
  sharePwd: string;
  thumbUrl: string;
  icon: string;
}

/** One of the user's share links. Times are in seconds. */
export interface ShareItem {
  shareKey: string;
  shareName: string;
  shortUrl: string;
  rawUrl: string;
  viewCnt: number;
  downCnt: number;
  createTime: number;
  type: number;
  fileCount: number;
  dirCount: number;
  /** The extraction code; empty when the link has none. */
  sharePwd: string;
  /** 0 means expired, below 0 no limit. */
  remainTime: number;
  expiredTime: number;
}

export interface ShareDirMember {
  uin: number;
  nickname: string;
  logo: string;
}

/** A folder that several people share. */
export interface ShareDirGroup {
  dirKey: string;
  dirName: string;
  dirCtime: number;
  dirMtime: number;
  pdirKey: string;
  ownerUin: number;
  ownerNickname: string;
  createUserUin: number;
  createUserNickname: string;
  createUserLogo: string;
  recentOpDesc: string;
  userCount: number;
  members: ShareDirMember[];
}

export interface ShareDirEntry {
  key: string;
  name: string;
  isDir: boolean;
  size: number;
  ctime: number;
  mtime: number;
  parentKey: string;
  grandParentKey: string;
  thumbUrl?: string;
  valdrenDocsUrl?: string;
  sharerName: string;
}

/** The open group. */
export interface ShareDirDetail {
  groupDirKey: string;
  groupName: string;
  ownerUin: number;
  shareRootDirKey: string;
  groupPdirKey: string;
  members: ShareDirMember[];
  /** From the group itself down to the folder shown. */
  path: { key: string; name: string }[];
  items: ShareDirEntry[];
  /** More entries of a long folder are on their way. */
  hasMore: boolean;
  loading: boolean;
  error?: string;
  initialized: boolean;
}

/** Where things of the drive are copied to. */
export interface ShareDirTarget {
  dstPdirKey: string;
  dstPpdirKey: string;
  dstOwnerUin: number;
  shareRootDirUin: number;
  shareRootDirKey: string;
}

/** One copy of things of the drive into a folder of a group. */
export interface ShareDirCopyRequest extends ShareDirTarget {
  srcPdirKey: string;
  srcPpdirKey: string;
  fileList: { ppdirKey: string; pdirKey: string; fileId: string; filename: string }[];
  dirList: { ppdirKey: string; pdirKey: string; dirKey: string; dirName: string }[];
}
