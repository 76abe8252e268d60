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

export function nativeEditCopiesOf(
  nativeOpen: PlatformAdapter['nativeOpen'],
  transfers: TransferService,
): NativeEditCopies {
  return {
    list: () => nativeOpen.listRetainedCopies(),
    reveal: copyId => nativeOpen.revealRetainedCopy(copyId),
    async revealTask(taskId) {
      const copy = transfers.edits.getNativeEditTaskCopy(taskId);
      return copy ? nativeOpen.revealTaskCopy(copy) : false;
    },
  };
}
