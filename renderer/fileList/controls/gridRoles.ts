/** A list that can be long is no real table: it draws only what is in view, and other things between its rows. */
export const gridRoles = {
  grid: { role: 'grid', 'aria-multiselectable': true },
  /** Nothing in it can be selected. */
  plainGrid: { role: 'grid' },
  head: { role: 'columnheader' },
  body: { role: 'rowgroup' },
  row: { role: 'row' },
  cell: { role: 'gridcell' },
};

export interface GridSize {
  /** Of all rows, drawn or not. */
  rowCount: number;
  /** More are to come. */
  hasMore?: boolean;
  /** Where cards stand side by side. */
  columnCount?: number;
}

/** For screen readers, which otherwise count what is drawn. */
export const gridSize = ({ rowCount, hasMore, columnCount }: GridSize) => ({
  'aria-rowcount': hasMore ? -1 : rowCount,
  'aria-colcount': columnCount,
});
