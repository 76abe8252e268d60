import { type MouseEvent, useMemo, useRef } from 'react';
import type { RowSelection } from '../../fileList/rows/useRowSelection';

/** Selects photos by their check boxes, and by those of whole dates. The functions stay the same. */
export function usePicking({ selected, click, set, letGoOf }: RowSelection) {
  /** A box doesn't tell with which keys it was clicked. */
  const isRange = useRef(false);
  const newest = useRef(selected);
  newest.current = selected;
  return useMemo(
    () => ({
      pick: (id: string) => click(id, { ctrlKey: true, shiftKey: isRange.current }),
      pickGroup: (ids: string[], select: boolean) =>
        select ? set(new Set([...newest.current, ...ids])) : letGoOf(new Set(ids)),
      /** For the element that holds the boxes. */
      onClickCapture({ shiftKey }: MouseEvent): void {
        isRange.current = shiftKey;
      },
    }),
    [click, set, letGoOf],
  );
}
