import { type CSSProperties, type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react';
import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { useVirtualWindow } from '../fileList/useVirtualWindow';
import { translate } from '../foundation/i18n/i18n';
import { EllipsisText, joinClasses, KitIcon, Loading } from '../kit';
import type { FolderRow, TreeRow } from './treeRows';
import type { SelectedFolder } from './useFolderTree';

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
  const { rows, selectedKey, loading, onToggle, onSelect } = props;
  const list = useRef<HTMLDivElement>(null);
  const shown = useVirtualWindow(list, { count: rows.length, columns: 1, rowHeight });

  const newFolderIndex = rows.findIndex(({ type }) => type === 'newFolder');
  const { scrollToIndex } = shown;
  useEffect(() => {
    if (newFolderIndex >= 0) scrollToIndex(newFolderIndex, 'nearest');
  }, [newFolderIndex, scrollToIndex]);

  return (
    <div ref={list} className="dir-picker__tree" role="tree">
      <div style={{ height: shown.topSpacer }} />
      {rows.slice(shown.startIndex, shown.endIndex).map(row =>
        row.type === 'folder' ? (
          <Folder
            key={row.key}
            row={row}
            isSelected={row.key === selectedKey}
            isLoading={loading.has(row.key)}
            onToggle={onToggle}
            onSelect={onSelect}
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

interface FolderProps extends Pick<DirPickerTreeProps, 'onToggle' | 'onSelect'> {
  row: FolderRow;
  isSelected: boolean;
  isLoading: boolean;
}

function Folder({ row, isSelected, isLoading, onToggle, onSelect }: FolderProps) {
  const { key, name, isDisabled, isExpanded, canExpand } = row;
  const select = () => {
    if (!isDisabled) onSelect(row);
  };
  const press = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    select();
  };
  return (
    <div
      className={joinClasses('dir-picker__row', isDisabled && 'dir-picker__row--disabled')}
      style={indentOf(row)}
      role="treeitem"
      aria-level={row.depth + 1}
      aria-selected={isSelected}
      aria-expanded={canExpand ? isExpanded : undefined}
      aria-disabled={isDisabled}
      tabIndex={isDisabled ? -1 : 0}
      onClick={select}
      onKeyDown={press}
    >
      {canExpand ? (
        <button
          type="button"
          className="dir-picker__arrow"
          aria-label={isExpanded ? translate('折叠') : translate('展开')}
          onClick={event => {
            event.stopPropagation();
            onToggle(key);
          }}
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
