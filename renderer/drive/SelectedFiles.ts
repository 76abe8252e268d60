import type { DiskItem } from '../../common/diskItem';
import type { DirPathEntry } from './records';
import type { DiskController } from './useDiskController';

/** What actions are about, and what they need. */
export interface SelectedFiles {
  disk: DiskController;
  /** From the main folder to the open one, where the files lie. */
  path: readonly DirPathEntry[];
  selected: DiskItem[];
  clearSelection: () => void;
}
