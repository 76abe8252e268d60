/** The account as the pages know it. Sizes are in bytes, times in milliseconds since 1970. */
export interface UserInfo {
  rootDirKey: string;
  /** The folder that the file pages show as their top level. */
  mainDirKey: string;
  nickName: string;
  avatarUrl: string;
  usedSpace: number;
  /** 0 while unknown. */
  totalSpace: number;
  fileTotal: number;
  dirTotal: number;
  pageSize: number;
  /** 0 none, 1 member, 2 super member. */
  vipType: number;
  /** An independent password protects the account. */
  isPwdOpen: boolean;
  spaceCleanInfo: {
    /** 0 normal, 1 over quota, 2 frozen, 3 cleared. */
    userStatus: number;
    leftCleaningDays: number;
    leftFrozenDays: number;
  };
  vipDetail: {
    isVip: boolean;
    isSuperVip: boolean;
    oldVip: boolean;
    oldSuperVip: boolean;
    vipEndTime: number;
    superVipEndTime: number;
    vipLevel: number;
    isYearVip: boolean;
  };
  highSpeedFlowInfo: {
    totalFlowSize: number;
    usedFlowSize: number;
  };
}

export interface SessionUser {
  uin: string;
  nickname: string;
  avatarUrl: string;
}

/** How the account was signed in: by a provider or by a stored credential. */
export type LoginType = 'tolvo' | 'yelk' | 'token';
