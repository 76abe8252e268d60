import { useEffect, useMemo } from 'react';
import type { ArchiveEntry } from '../../drive/services/archiveTree';
import { BatchActionBar } from '../../fileList/controls/BatchActionBar';
import { DragOverlay } from '../../fileList/controls/DragOverlay';
import { viewActionOf } from '../../fileList/fileMenus';
import { itemComparison, type SortSpec } from '../../fileList/kinds/itemOrder';
import { useListRows } from '../../fileList/rows/useListRows';
import { usePageShortcuts } from '../../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../../fileList/usePageMenu';
import { translate } from '../../foundation/i18n/i18n';
import { useRefreshShortcut } from '../../foundation/page/useRefreshShortcut';
import type { MenuItem } from '../../kit';
import { useLeftFolder } from '../walk/useLeftFolder';
import { ArchiveHeader, type ArchiveHeaderProps } from './ArchiveHeader';
import { ArchiveList } from './ArchiveList';
import { ArchiveNotice } from './ArchiveNotice';
import { useUnpacking } from './useUnpacking';
import '../FolderPage.css';
import './ArchivePage.css';

const idOf = ({ path }: ArchiveEntry) => path;

/** Archives tell no times. */
const byKnown = ({ sortBy, sortDir }: SortSpec) =>
  itemComparison({ sortBy: sortBy === 'modifyTime' ? 'name' : sortBy, sortDir });

interface ArchivePageProps extends Omit<ArchiveHeaderProps, 'unpacking'> {
  onPaste?: () => void;
  /** Says where files go that are dragged over the page just now. */
  dropHint?: string;
}

/** An archive that is shown like a folder. */
export function ArchivePage({ onPaste, dropHint, ...head }: ArchivePageProps) {
  const { walk, viewMode, onViewModeChange, sort, onSortChange } = head;
  const { browser } = walk;
  const { crumbs, entries, archiveItem } = browser;
  const place = crumbs.at(-1)?.path ?? '';
  const view = useMemo(
    () => ({ listKey: `${archiveItem?.key}/${place}`, compare: byKnown(sort) }),
    [archiveItem?.key, place, sort],
  );
  const { rows, selection, selectedItems } = useListRows(entries, idOf, view);
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const leftFolder = useLeftFolder(
    useMemo(() => crumbs.map(({ name, path }) => ({ key: path, name })), [crumbs]),
  );

  const { reset } = selection;
  useEffect(() => reset(), [place, reset]);
  const unpacking = useUnpacking(walk, selectedItems);
  const refreshEntry = useRefreshShortcut(browser.refreshArchive);
  usePageShortcuts({
    onSelectAll: () => selection.setAll(true),
    onPaste,
    onPreview: () => selectedItems.length === 1 && walk.enter(selectedItems[0]!),
  });

  const menu: MenuItem[] = [
    { key: 'refresh', ...refreshEntry },
    { key: 'view', ...viewActionOf(viewMode, onViewModeChange) },
    { key: 'line', type: 'separator' },
    ...unpacking,
  ];
  if (!selectedItems.length) {
    menu.push({ key: 'exit', label: translate('退出压缩包'), icon: 'close', onClick: () => walk.leave() });
  }

  return (
    <div className="files-page" {...pageEvents}>
      <ArchiveHeader {...head} unpacking={unpacking} />
      <div className="files-page__content">
        {rows.count > 0 ? (
          <ArchiveList
            rows={rows}
            selection={selection}
            selectedCount={selectedItems.length}
            viewMode={viewMode}
            sort={sort}
            onSortChange={onSortChange}
            place={place}
            leftFolder={leftFolder}
            onOpen={walk.enter}
            onMenu={openMenu}
          />
        ) : (
          <ArchiveNotice {...browser} onLeave={() => walk.leave()} />
        )}
        <DragOverlay visible={dropHint !== undefined} hint={dropHint} />
      </div>
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={selectedItems.length === rows.count}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={unpacking}
      />
      {menuOf(menu)}
    </div>
  );
}
