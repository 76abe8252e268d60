import { type CSSProperties, type ReactNode, useEffect, useRef } from 'react';
import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { useVirtualWindow } from '../fileList/useVirtualWindow';
import { translate } from '../foundation/i18n/i18n';
import { EllipsisText, joinClasses, KitIcon, Loading } from '../kit';
import type { FolderRow, TreeRow } from './treeRows';
import type { SelectedFolder } from './useFolderTree';
import { useTreeEvents } from './useTreeEvents';

const rowHeight = 36;

interface DirPickerTreeProps {
  rows: TreeRow[];
  selectedKey: string;
  loading: ReadonlySet<string>;
  newFolderRow: ReactNode;
  onToggle: (key: string) => void;
  onSelect: (folder: SelectedFolder) => void;
}

export function DirPickerTree(props: DirPickerTreeProps) {
  const { rows, selectedKey, loading, onToggle } = props;
  const list = useRef<HTMLDivElement>(null);
  const shown = useVirtualWindow(list, { count: rows.length, columns: 1, rowHeight });

  const newFolderIndex = rows.findIndex(({ type }) => type === 'newFolder');
  const { scrollToIndex } = shown;
  useEffect(() => {
    if (newFolderIndex >= 0) scrollToIndex(newFolderIndex, 'nearest');
  }, [newFolderIndex, scrollToIndex]);

  const events = useTreeEvents({
    container: list,
    rows,
    rowHeight,
    selectedKey,
    scrollToIndex,
    onToggle,
    onSelect: folder => folder.isDisabled || props.onSelect(folder),
  });

  return (
    <div
      ref={list}
      className="dir-picker__tree"
      role="tree"
      aria-label={translate('文件夹')}
      tabIndex={-1}
      {...events}
    >
      <div style={{ height: shown.topSpacer }} />
      {rows.slice(shown.startIndex, shown.endIndex).map(row =>
        row.type === 'folder' ? (
          <Folder
            key={row.key}
            row={row}
            isSelected={row.key === selectedKey}
            isLoading={loading.has(row.key)}
            onToggle={onToggle}
          />
        ) : (
          <div
            key={row.key}
            className="dir-picker__row"
            style={indentOf(row)}
            role="treeitem"
            aria-level={row.depth + 1}
            tabIndex={-1}
          >
            <span className="dir-picker__arrow" />
            {props.newFolderRow}
          </div>
        ),
      )}
      <div style={{ height: shown.bottomSpacer }} />
    </div>
  );
}

const indentOf = ({ depth }: TreeRow) => ({ '--depth': depth }) as CSSProperties;

interface FolderProps extends Pick<DirPickerTreeProps, 'onToggle'> {
  row: FolderRow;
  isSelected: boolean;
  isLoading: boolean;
}

function Folder({ row, isSelected, isLoading, onToggle }: FolderProps) {
  const { key, name, isDisabled, isExpanded, canExpand } = row;
  return (
    <div
      className={joinClasses('dir-picker__row', isDisabled && 'dir-picker__row--disabled')}
      style={indentOf(row)}
      role="treeitem"
      aria-level={row.depth + 1}
      aria-selected={isSelected}
      aria-expanded={canExpand ? isExpanded : undefined}
      aria-disabled={isDisabled}
      data-row-id={key}
      tabIndex={-1}
    >
      {canExpand ? (
        <button
          type="button"
          className="dir-picker__arrow"
          tabIndex={-1}
          aria-label={isExpanded ? translate('折叠') : translate('展开')}
          onClick={() => onToggle(key)}
        >
          {isLoading ? <Loading size="small" /> : <KitIcon id="chevron-right" size={16} />}
        </button>
      ) : (
        <span className="dir-picker__arrow" />
      )}
      <FileTypeIcon type="folder" />
      <EllipsisText className="dir-picker__name" text={name} />
      {isSelected && <KitIcon id="check" size={16} />}
    </div>
  );
}
