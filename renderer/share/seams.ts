import type { FileKind } from '../fileList/kinds/fileKinds';
import { unbuiltDialog } from '../foundation/unbuilt';
import type { ShareResult } from './records';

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

export const InboxDialog = unbuiltDialog<{
  open: boolean;
  dirName: string;
  inboxUrl: string;
  inboxKey: string;
  onCopy: (link: string) => void;
  onSetExpiredTime: (inboxKey: string, time: number) => Promise<boolean>;
  onClose: () => void;
}>();
