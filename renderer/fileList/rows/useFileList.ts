import { useEffect, useEffectEvent, useRef } from 'react';
import { useVirtualWindow } from '../useVirtualWindow';
import { placesUnder } from './marqueeGeometry';
import { measureCards } from './measureCards';
import { useGridMetrics } from './useGridMetrics';
import { type RowInput, useRowInput } from './useRowInput';
import { indexOfRow } from './useRowSelection';

const listRowHeight = 56;

interface FileListOptions extends RowInput {
  isGrid?: boolean;
  /** Another list, which begins at its top. */
  resetKey?: unknown;
  /** Where keys begin; by default in the first row. */
  startId?: string;
}

/**
 * Makes a list of files usable by pointer and keys, whatever its length. Spread `listProps` over a `FileTable` or
 * `FileGrid`, and draw the rows from `start` to `end`.
 */
export function useFileList({ isGrid = false, resetKey, startId, ...input }: FileListOptions) {
  const { rows } = input;
  const body = useRef<HTMLDivElement>(null);
  const grid = useGridMetrics(body, { active: isGrid && rows.count > 0, resetKey });
  const columns = isGrid ? grid.columns : 1;
  const rowHeight = isGrid ? grid.rowPitch : listRowHeight;
  const { startIndex, endIndex, topSpacer, bottomSpacer, scrollToIndex } = useVirtualWindow(body, {
    count: rows.count,
    columns,
    rowHeight,
    resetKey,
  });
  const { focus, bodyEvents } = useRowInput({
    ...input,
    body,
    columns,
    rowHeight,
    scrollToIndex,
    placesUnder(band) {
      const known = { count: rows.count, columns, rowPitch: rowHeight, startIndex };
      const block = measureCards(body.current!, known);
      return block ? placesUnder(band, block) : [];
    },
  });

  const isLaidOut = !isGrid || grid.isMeasured;
  const begunAt = useRef<string>(undefined);
  const start = useEffectEvent(() => {
    // The view may have changed since.
    if (!isLaidOut || !rows.count || begunAt.current === startId) return;
    begunAt.current = startId;
    const index = indexOfRow(rows, startId);
    if (index < 0) return;
    focus.choose(rows.idAt(index));
    scrollToIndex(index, 'nearest');
    focus.settle();
  });
  useEffect(() => start(), [startId, isLaidOut, rows.count > 0]);

  return {
    listProps: { bodyRef: body, spacers: { topSpacer, bottomSpacer }, bodyEvents },
    /** One in a list of rows. */
    cardColumns: columns,
    start: startIndex,
    end: endIndex,
    scrollToRow: scrollToIndex,
    /** Where the keys go on, unless the user has gone elsewhere. */
    chooseRow(id: string): void {
      if (document.activeElement === document.body) focus.choose(id);
    },
  };
}
