import { channels } from '../../bridge/channels';
import { notYetServed } from '../../bridge/notYetServed';
import type { RetainedEditCopy } from '../../common/nativeOpen';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { TransferService } from './service/TransferService';

/** Edits of cloud files that this machine has kept, because they couldn't go back. Newest first. */
export interface NativeEditCopies {
  list: () => Promise<RetainedEditCopy[]>;
  /** Each shows a copy in the file manager, and answers whether it is still there. */
  reveal: (copyId: string) => Promise<boolean>;
  revealTask: (taskId: string) => Promise<boolean>;
}

const { listRetainedCopies, revealRetainedCopy, revealTaskCopy } = channels.nativeOpen;
const isServed = ![listRetainedCopies, revealRetainedCopy, revealTaskCopy].some(channel =>
  notYetServed.includes(channel),
);

/** Nothing where the host can't do all of it. */
export function nativeEditCopiesOf(
  nativeOpen: PlatformAdapter['nativeOpen'],
  transfers: TransferService,
): NativeEditCopies | undefined {
  if (!nativeOpen || !isServed) return undefined;
  return {
    list: () => nativeOpen.listRetainedCopies(),
    reveal: copyId => nativeOpen.revealRetainedCopy(copyId),
    async revealTask(taskId) {
      const copy = transfers.edits.getNativeEditTaskCopy(taskId);
      return copy ? nativeOpen.revealTaskCopy(copy) : false;
    },
  };
}
