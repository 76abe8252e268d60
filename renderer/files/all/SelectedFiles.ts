import type { DiskItem } from '../../../common/diskItem';
import type { DiskController } from '../hooks/useDiskController';
import type { DirPathEntry } from '../mechanics/DirectoryStack';

/** What actions are about, and what they need. */
export interface SelectedFiles {
  disk: DiskController;
  /** From the main folder to the open one, where the files lie. */
  path: readonly DirPathEntry[];
  selected: DiskItem[];
  clearSelection: () => void;
}
