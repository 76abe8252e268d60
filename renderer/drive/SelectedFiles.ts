import type { DiskItem } from '../../common/diskItem';
import type { DirPathEntry } from './records';

/** What actions are about, in whatever list the files were selected. */
export interface SelectedFiles {
  selected: DiskItem[];
  /** From the main folder to the one that is listed, where the list is a folder. */
  path?: readonly DirPathEntry[];
  /** The list leaves out some of the folder's files. */
  isNarrowed?: boolean;
  /** Downloads go to the usual folder, and nobody is asked for another one. */
  downloadsAtOnce?: boolean;
  /** Lists anew after a change. The list itself shows when that fails. */
  refresh: () => Promise<unknown>;
  clearSelection: () => void;
}
