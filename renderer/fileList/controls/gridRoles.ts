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
