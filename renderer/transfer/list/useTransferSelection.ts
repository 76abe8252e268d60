import { useMemo, useRef, useState } from 'react';
import type { TransferRowModel, TransferViewModel } from './model/records';

const none: ReadonlySet<string> = new Set();

export type TransferSelection = ReturnType<typeof useTransferSelection>;

/** Which tasks are selected. A folder takes what lies directly in it along, also while that isn't shown. */
export function useTransferSelection(
  rows: readonly TransferRowModel[],
  groupChildIds: TransferViewModel['groupChildIds'],
) {
  const [selected, setSelected] = useState(none);
  const newest = useRef({ rows, groupChildIds });
  newest.current = { rows, groupChildIds };

  const changes = useMemo(() => {
    const withChildren = (id: string) => [id, ...(newest.current.groupChildIds.get(id) ?? [])];
    return {
      toggle: (id: string) =>
        setSelected(before => {
          const after = new Set(before);
          const isSelected = before.has(id);
          for (const each of withChildren(id)) {
            if (isSelected) after.delete(each);
            else after.add(each);
          }
          return after;
        }),
      /** Selects all rows, or lets go of them when they are all selected. */
      toggleAll: () =>
        setSelected(before => {
          const all = newest.current.rows.flatMap(({ id }) => withChildren(id));
          return all.every(id => before.has(id)) ? none : new Set(all);
        }),
      clear: () => setSelected(none),
    };
  }, []);

  return useMemo(
    () => ({
      ids: selected,
      /** The selected ones among those that are shown: what is done to a selection is done to them. */
      rows: selected.size ? rows.filter(({ id }) => selected.has(id)) : [],
      ...changes,
    }),
    [selected, rows, changes],
  );
}
