export interface SafeBoxItem {
  key: string;
  parentKey: string;
  name: string;
  isDir: boolean;
  size: number;
  modifyTime: number;
  fileType?: string;
  thumbUrl?: string;
  subDirCount?: number;
}

export type SafeBoxSetupStatus = 'unknown' | 'ready' | 'not_setup' | 'not_member' | 'vip_expired';
