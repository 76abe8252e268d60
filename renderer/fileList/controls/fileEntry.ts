import type { ReactNode } from 'react';
import type { FileRow } from '../kinds/fileRow';

/**
 * What rows and cards show of a file: spread the row over them. They listen to nothing themselves (`useRowEvents` does
 * it for the list) and are drawn again only when one of these changes, so give them functions that stay the same.
 */
export interface FileEntryProps extends FileRow {
  /** Its row among all of the list, of which few are drawn. The head of a table is the first. */
  rowIndex?: number;
  /** Of a card. */
  columnIndex?: number;
  /** Absent where nothing can be selected. */
  selected?: boolean;
  /** Cut, and waiting to be pasted. */
  dimmed?: boolean;
  /** What is dragged would drop into it. */
  dropHighlight?: boolean;
  draggable?: boolean;
  /** Stands in the name's place while it is edited. */
  nameField?: ReactNode;
  /** Takes the place of the time, and on a card that of the name, while the file is opened or loaded. */
  progressSlot?: ReactNode;
  /** Without it there is no check box. */
  onToggle?: (id: string, selected: boolean) => void;
  /** Without it there is no star. */
  onFavorite?: (id: string) => void;
}

/** What makes an element a row or card that lists, the marquee and the keyboard find. */
export const entryAttributes = ({ id, name, selected, draggable, ...more }: Partial<FileEntryProps>) => ({
  // Tab leads to one row alone, which `RowFocus` chooses.
  tabIndex: -1,
  'aria-selected': selected,
  'aria-rowindex': more.rowIndex,
  'aria-colindex': more.columnIndex,
  // Without it screen readers say the name of the box, too, and the star's.
  'aria-label': name && [name, more.timeText, more.typeText, more.sizeText].filter(Boolean).join(', '),
  'data-row-id': id,
  draggable,
});
