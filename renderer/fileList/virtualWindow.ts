const rowsBeforeMeasuring = 20;

export interface VirtualWindowInput {
  /** Of the container, in pixels; its height is 0 until it is measured. */
  scrollTop: number;
  viewportHeight: number;
  count: number;
  columns: number;
  rowHeight: number;
  /** Up to this many items are all drawn. */
  threshold?: number;
  /** Rows drawn above and below those in view. */
  overscanRows?: number;
}

export interface VirtualWindow {
  virtualized: boolean;
  /** The items to draw; the end is the first one that isn't. */
  startIndex: number;
  endIndex: number;
  /** The empty space that stands for the others, in pixels. */
  topSpacer: number;
  bottomSpacer: number;
}

/** Which part of a long list has to be drawn. */
export function computeVirtualWindow(input: VirtualWindowInput): VirtualWindow {
  const { scrollTop, viewportHeight, count, columns, rowHeight, threshold = 100, overscanRows = 8 } = input;
  if (count <= threshold || columns <= 0 || rowHeight <= 0) {
    const endIndex = Math.max(count, 0);
    return { virtualized: false, startIndex: 0, endIndex, topSpacer: 0, bottomSpacer: 0 };
  }
  const rows = Math.ceil(count / columns);
  const show = (start: number, end: number): VirtualWindow => ({
    virtualized: true,
    startIndex: start * columns,
    endIndex: Math.min(count, end * columns),
    topSpacer: start * rowHeight,
    bottomSpacer: (rows - end) * rowHeight,
  });
  if (viewportHeight <= 0) return show(0, Math.min(rows, rowsBeforeMeasuring));

  const visible = Math.ceil(viewportHeight / rowHeight);
  const scrolledRows = Math.floor(Math.max(scrollTop, 0) / rowHeight);
  const first = Math.min(scrolledRows, Math.max(0, rows - visible));
  return show(Math.max(0, first - overscanRows), Math.min(rows, first + visible + overscanRows));
}
