import type { ArchiveEntry } from '../../drive/services/archiveTree';
import type { ViewMode } from '../../fileList/controls/ViewSwitch';
import { FileView } from '../../fileList/FileView';
import { toArchiveRow } from '../../fileList/kinds/fileRow';
import type { SortSpec } from '../../fileList/kinds/itemOrder';
import type { ListRows } from '../../fileList/rows/useListRows';
import type { RowSelection } from '../../fileList/rows/useRowSelection';

interface ArchiveListProps {
  rows: ListRows<ArchiveEntry>;
  selection: RowSelection;
  selectedCount: number;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  /** The open folder of the archive. */
  place: string;
  /** The folder in it that the user has just come out of. */
  leftFolder?: string;
  onOpen: (entry: ArchiveEntry) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export const ArchiveList = ({ leftFolder, ...view }: ArchiveListProps) => (
  <FileView {...view} startId={leftFolder} entryOf={toArchiveRow} />
);
