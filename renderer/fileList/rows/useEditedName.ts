import { useRef, useState } from 'react';

/** Which row shows a field in place of its name, and what was typed there while the row is out of view. */
export function useEditedName() {
  const [editedId, setEditedId] = useState<string>();
  const draft = useRef<string>(undefined);
  return {
    editedId,
    draft,
    startEditing(id: string, typed?: string): void {
      draft.current = typed;
      setEditedId(id);
    },
    stopEditing: () => setEditedId(undefined),
  };
}
