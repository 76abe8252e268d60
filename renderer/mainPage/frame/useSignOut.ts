import { use, useCallback } from 'react';
import { useAuth } from '../../foundation/account/useAuth';
import { ServiceContainerContext } from '../../foundation/container/useService';
import { tellWaiting } from '../../kit/message/feedbackToast';
import { noteServiceToken } from '../../note/service/NoteService';

/** In milliseconds. */
const longestWait = 3000;

/** Signs out once the notes are saved: afterwards the service would refuse them until the next time. */
export function useSignOut() {
  const { logout } = useAuth();
  const container = use(ServiceContainerContext)!;
  return useCallback(async (): Promise<void> => {
    // Not before: until somebody is signed in, nobody knows whose notes they are.
    await tellWaiting(container.resolve(noteServiceToken).saveWithin(longestWait));
    await logout();
  }, [container, logout]);
}
