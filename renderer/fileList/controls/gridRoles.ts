import { translate } from '../../foundation/i18n/i18n';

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
  /** What the list is called; by default it is one of files. */
  label?: string;
  /** Of all rows, drawn or not. Of a list that grows, those that are there. */
  rowCount: number;
  /** Where cards stand side by side. */
  columnCount?: number;
}

/** For screen readers, which otherwise count what is drawn. */
export const gridSize = ({ label, rowCount, columnCount }: GridSize) => ({
  'aria-label': label ?? translate('文件'),
  'aria-rowcount': rowCount,
  'aria-colcount': columnCount,
});
