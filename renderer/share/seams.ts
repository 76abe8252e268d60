import type { DiskItem } from '../../common/diskItem';
import type { FileKind } from '../fileList/kinds/fileKinds';
import { type Action, unbuiltDialog, unbuiltHook } from '../foundation/unbuilt';
import type { ShareDirGroup, ShareResult } from './records';

export const ShareDialog = unbuiltDialog<{
  open: boolean;
  result: ShareResult | undefined;
  draftName: string;
  fileTypeKind?: FileKind;
  onCreateShare: (expiredTime: number, code: string | undefined) => Promise<ShareResult | undefined>;
  onResetShare: () => void;
  onCopy: (text: string) => void;
  onOpenExternal: (address: string) => void;
  onClose: () => void;
}>();

export const useShareDir = unbuiltHook<{
  loadShareDirs: Action<[], unknown>;
  createShareDir: Action<[name: string], unknown>;
  copyDiskItemsToShareDir: Action<[group: ShareDirGroup, items: DiskItem[]], true>;
}>();

export const SelectShareDirDialog = unbuiltDialog<{
  open: boolean;
  items: ShareDirGroup[];
  loading: boolean;
  createLoading: boolean;
  onCreateShareDir: (name: string) => Promise<void>;
  onConfirm: (group: ShareDirGroup) => void;
  onClose: () => void;
}>();

export const InboxDialog = unbuiltDialog<{
  open: boolean;
  dirName: string;
  inboxUrl: string;
  inboxKey: string;
  onCopy: (link: string) => void;
  onSetExpiredTime: (inboxKey: string, time: number) => Promise<boolean>;
  onClose: () => void;
}>();
