import type { DiskItem } from '../../common/diskItem';
import type { DirPathEntry } from './records';

/** Files from many folders in one list. It is told what was done with them; the listing of a folder follows by itself. */
export interface GatheredList {
  removed(items: readonly DiskItem[]): void;
  moved(items: readonly DiskItem[], dirKey: string): void;
  renamed(item: DiskItem, name: string): void;
}

/** What actions are about, in whatever list the files were selected. */
export interface SelectedFiles {
  selected: DiskItem[];
  /** Notes that are selected beside them. They can be shared, too. */
  notes?: readonly DiskItem[];
  /** From the main folder to the open one, where the page has one. */
  path?: readonly DirPathEntry[];
  /** The list leaves out some of the folder's files. */
  isNarrowed?: boolean;
  /** Files can be marked as favourites there. */
  hasFavorites?: boolean;
  /** Downloads go to the usual folder, and nobody is asked for another one. */
  downloadsAtOnce?: boolean;
  /** The page doesn't show what is on its way, so a message tells that it is. */
  announcesTransfers?: boolean;
  /** Given where the list isn't that of the open folder. */
  gathered?: GatheredList;
  /** Lists anew after a change. The list itself shows when that fails. */
  refresh: () => Promise<unknown>;
  clearSelection: () => void;
}
