import { useMemo, useRef, useState } from 'react';
import { useService } from '../../foundation/container/useService';
import { transferServiceToken } from '../service/TransferService';
import type { TransferRowModel, TransferViewModel } from './model/records';

const none: ReadonlySet<string> = new Set();

export type TransferSelection = ReturnType<typeof useTransferSelection>;

/**
 * Which tasks are selected. A folder takes what lies directly in it along, also while that isn't shown. Tasks are known by
 * their journeys: an upload stays selected when it goes on under another id.
 */
export function useTransferSelection(
  rows: readonly TransferRowModel[],
  groupChildIds: TransferViewModel['groupChildIds'],
) {
  const { attempts } = useService(transferServiceToken);
  const [selected, setSelected] = useState(none);
  const newest = useRef({ rows, groupChildIds });
  newest.current = { rows, groupChildIds };

  const changes = useMemo(() => {
    const withChildren = (id: string) =>
      [id, ...(newest.current.groupChildIds.get(id) ?? [])].map(each => attempts.journeyOf(each));
    return {
      toggle: (id: string) =>
        setSelected(before => {
          const after = new Set(before);
          const isSelected = before.has(attempts.journeyOf(id));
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
  }, [attempts]);

  return useMemo(() => {
    // What is done to a selection is done to those of it that are shown.
    const shown = selected.size ? rows.filter(({ id }) => selected.has(attempts.journeyOf(id))) : [];
    return { ids: new Set(shown.map(({ id }) => id)), rows: shown, ...changes };
  }, [selected, rows, changes, attempts]);
}
