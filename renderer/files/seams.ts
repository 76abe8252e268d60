import type { FC } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { useAsyncAction } from '../foundation/network/useAsyncAction';
import type { ShareDirGroup, ShareResult } from '../share/records';
import type { FileKind } from './kinds/fileKinds';

type Action<Args extends unknown[], Result> = ReturnType<typeof useAsyncAction<Args, Result>>;

/**
 * Hooks and dialogs of features that aren't built yet, as the files page uses them. The page shows nothing that leads to
 * them while `ready` is false. Whoever builds one puts the real thing in its place.
 */
const unbuilt = <Thing extends object>(thing: Thing) => Object.assign(thing, { ready: false });
const unbuiltHook = <Tools>() => unbuilt((): Tools => ({}) as Tools);
const unbuiltDialog = <Props>() => unbuilt<FC<Props>>(() => null);

export interface StarFile {
  ppdirKey: string;
  pdirKey: string;
  fileId: string;
  filename: string;
}

export const useStar = unbuiltHook<{
  batchQuery: Action<[{ key: string; pdirKey: string; filename: string }[]], Map<string, boolean>>;
  setStarBatch: Action<[{ items: StarFile[]; addStar: boolean }], { succeeded: string[]; failed: unknown[] }>;
}>();

export const useShare = unbuiltHook<{
  copyLink: Action<[link: string], unknown>;
  openExternal: Action<[address: string], unknown>;
}>();

export const ShareDialog = unbuiltDialog<{
  open: boolean;
  result: ShareResult | undefined;
  draftName: string;
  fileTypeKind?: FileKind;
  onCreateShare: (expiredTime: number, sharePwd: string) => Promise<ShareResult | null>;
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

export const useInbox = unbuiltHook<{
  createInbox: Action<
    [{ ppDirKey: string; pDirKey: string; dirKey: string }],
    { inboxKey: string; httpsRawUrl: string; rawUrl: string }
  >;
  setExpiredTime: Action<[inboxKey: string, time: number], unknown>;
  stopInbox: Action<[inboxKey: string], unknown>;
  copyLink: Action<[link: string], unknown>;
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

export const useSafeBox = unbuiltHook<{
  moveIn: Action<
    [{ items: { key: string; isDir: boolean; parentKey: string }[]; dstDirKey: string }],
    unknown
  >;
}>();

export const useSafeBoxGuard = unbuiltHook<{
  /** Does it when the safe box can be used; else a dialog tells why not. */
  guard: (action: () => void) => void;
  /** Whether the error was one of those that a dialog tells. */
  handleMoveInError: (error: unknown) => boolean;
  vipDialogOpen: boolean;
  vipDialogVariant: 'open' | 'renew';
  closeVipDialog: () => void;
  notSetupDialogOpen: boolean;
  closeNotSetupDialog: () => void;
  openVipPage: () => void;
  goToSafeBoxPage: () => void;
}>();

export const SafeBoxVipDialog = unbuiltDialog<{
  open: boolean;
  variant: 'open' | 'renew';
  onClose: () => void;
  onOpenVip: () => void;
}>();
