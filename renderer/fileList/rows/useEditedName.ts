import { useRef, useState } from 'react';
import { isUserBusy } from '../../foundation/page/freeMoment';

/** Which row shows a field in place of its name, and what was typed there while the row is out of view. */
export function useEditedName() {
  const [editedId, setEditedId] = useState<string>();
  const draft = useRef<string>(undefined);
  const now = useRef(editedId);
  now.current = editedId;
  const startEditing = (id: string, typed?: string): void => {
    draft.current = typed;
    setEditedId(id);
  };
  return {
    editedId,
    draft,
    startEditing,
    stopEditing: () => setEditedId(undefined),
    /**
     * After a refusal: opens the field again with what was typed, unless the user has gone on to something else.
     * Answers whether it is open.
     */
    resumeEditing(id: string, typed: string): boolean {
      if (now.current === id) return true;
      if (now.current !== undefined || isUserBusy()) return false;
      startEditing(id, typed);
      return true;
    },
  };
}
