import { useCallback, useState } from 'react';

/** The folders whose files are shown below them, and what opens or closes one. */
export function useExpandedFolders() {
  const [expandedIds, setExpandedIds] = useState<ReadonlySet<string>>(new Set());
  const toggle = useCallback(
    (id: string) =>
      setExpandedIds(before => {
        const after = new Set(before);
        if (!after.delete(id)) after.add(id);
        return after;
      }),
    [],
  );
  return [expandedIds, toggle] as const;
}
