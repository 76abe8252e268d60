import { useCallback } from 'react';
import { useAuth } from '../../../foundation/account/useAuth';
import { translate } from '../../../foundation/i18n/i18n';
import { showFailure } from '../../../kit/message/feedbackToast';
import type { NativeEditCopies } from '../../nativeEditCopies';

/** The copies of edits that this machine has kept. Without `copies` nobody is signed in, or the host keeps none. */
export function useLocalCopies(nativeEditCopies: NativeEditCopies) {
  const { isAuthenticated, uin, getSessionGeneration } = useAuth();
  const copies = isAuthenticated ? nativeEditCopies : undefined;

  const revealCopy = useCallback(
    async (taskId: string) => {
      const session = getSessionGeneration();
      const isShown = await copies?.revealTask(taskId).catch(() => false);
      if (!isShown && session === getSessionGeneration()) showFailure(translate('本地副本已不可用'));
    },
    [copies, getSessionGeneration],
  );
  return {
    copies,
    /** Shows the copy behind a failed upload. */
    revealCopy: copies && revealCopy,
    getSessionGeneration,
    /** Another account or sign-in has another one. */
    session: `${uin} ${getSessionGeneration()}`,
  };
}
