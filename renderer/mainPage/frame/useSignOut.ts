import { useCallback } from 'react';
import { useAuth } from '../../foundation/account/useAuth';
import { useService } from '../../foundation/container/useService';
import { tellWaiting } from '../../kit/message/feedbackToast';
import { noteServiceToken } from '../../note/service/NoteService';

/** In milliseconds. */
const longestWait = 3000;

/** Signs out once the notes are saved: afterwards the service would refuse them until the next time. */
export function useSignOut() {
  const { logout } = useAuth();
  const notes = useService(noteServiceToken);
  return useCallback(async (): Promise<void> => {
    await tellWaiting(notes.saveWithin(longestWait));
    await logout();
  }, [notes, logout]);
}
