import { type MouseEvent, useMemo, useRef, useState } from 'react';
import { channels } from '../../bridge/channels';
import type { RecentFeedEntry } from '../feed/records';
import { useRecentFeed } from '../feed/useRecentFeed';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { DragOverlay } from '../fileList/controls/DragOverlay';
import { ListContent } from '../fileList/controls/ListContent';
import { isControl } from '../fileList/controls/rowEvents';
import {
  barActionsOf,
  type FileActions,
  groupActions,
  moreActionsOf,
  pageMenuOf,
} from '../fileList/fileMenus';
import { useFileShortcuts } from '../fileList/rows/useFileShortcuts';
import { type ListRows, useSelectedRows } from '../fileList/rows/useListRows';
import { useDropFiles } from '../fileList/useDropFiles';
import { NewMenu } from '../files/NewMenu';
import { UploadMenu } from '../files/UploadMenu';
import { translate } from '../foundation/i18n/i18n';
import { flashList } from '../foundation/page/flashList';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { usePlatform } from '../foundation/platform/usePlatform';
import { Menu } from '../kit';
import { attempt } from '../kit/message/attempt';
import { RecentList } from './RecentList';
import { recentLines } from './recentLines';
import { ShortcutCards } from './ShortcutCards';
import { useRecentActions } from './useRecentActions';
import './IndexPage.css';

const selectionMenu = [
  ['open', 'turboDownload', 'download', 'share'],
  ['rename'],
  ['locate', 'addToGroup', 'moveToSafe', 'hide', 'delete'],
  ['convertPdf'],
  ['details'],
] as const;

/** The first page after signing in: the ways to everything, and what was done lately. */
export function IndexPage() {
  const feed = useRecentFeed();
  const { ipc, window } = usePlatform();
  const [menuPosition, setMenuPosition] = useState<{ x: number; y: number }>();
  const toTop = useRef<(behavior: ScrollBehavior) => void>(null);

  const lines = useMemo(() => recentLines(feed.days), [feed.days]);
  const rows = useMemo((): ListRows<RecentFeedEntry> => {
    const drawn = lines.filter(line => line.kind === 'row');
    return {
      count: drawn.length,
      idAt: index => drawn[index]!.key,
      itemAt: index => drawn[index]!.entry,
    };
  }, [lines]);
  const { selection, selectedItems: entries, clearSelection } = useSelectedRows(rows);
  const recent = useRecentActions({ feed, entries, selected: selection.selected, clearSelection });
  const { actions, openFolder, openEntry } = recent;
  const isDropping = useDropFiles(recent.takeDropped);

  const refresh = async () => {
    toTop.current?.('instant');
    await attempt(feed.loadRecent);
  };
  useRefreshShortcut(() => void refresh());
  const pageActions: FileActions = {
    uploadFiles: actions.uploadFiles,
    uploadFolder: actions.uploadFolder,
    refresh: {
      label: translate('刷新'),
      icon: 'refresh',
      extra: 'F5',
      onClick() {
        flashList();
        void refresh();
      },
    },
  };
  const { offlineDownload } = actions;

  const isAny = entries.length > 0;
  useFileShortcuts({
    onOpenSettings: () => void ipc.invoke(channels.settings.openSettings),
    onCloseWindow: () => void window.close(),
    onSelectAll: () => selection.setAll(true),
    onRename: () => isAny && !actions.rename?.disabled && actions.rename?.onClick(),
    onDelete: () => isAny && actions.delete?.onClick(),
    onDownload: () => isAny && (actions.download ?? actions.turboDownload)?.onClick(),
    onPreview: () => entries.length === 1 && openEntry(entries[0]!),
  });

  const showPageMenu = (event: MouseEvent) => {
    // Clicks in menus and dialogs come here, too, though they lie elsewhere.
    if (!event.currentTarget.contains(event.target as Node) || isControl(event.target)) return;
    event.preventDefault();
    selection.clear();
    setMenuPosition({ x: event.clientX, y: event.clientY });
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu's entries are also reached by keys and buttons
    <div className="home-page" onContextMenu={showPageMenu}>
      <div className="home-page__tools">
        <UploadMenu {...pageActions} />
        <NewMenu
          onFolder={() => openFolder({ triggerCreateFolder: true })}
          onDocument={triggerCreate => openFolder({ triggerCreate })}
          actions={{
            offlineDownload: offlineDownload && {
              ...offlineDownload,
              onClick: () => openFolder({ triggerCreate: 'offline' }),
            },
          }}
        />
      </div>
      <ShortcutCards />
      <h2 className="home-page__title" onDoubleClick={() => toTop.current?.('smooth')}>
        {translate('最近')}
      </h2>
      <div className="home-page__content">
        <ListContent
          count={rows.count}
          isLoading={!feed.initialized}
          failure={feed.initialized || feed.error === undefined ? undefined : { message: feed.error }}
          empty={{ title: translate('暂无最近文件') }}
          onRetry={feed.loadMore}
        >
          <RecentList
            feed={feed}
            lines={lines}
            rows={rows}
            selection={selection}
            recent={recent}
            onMenu={setMenuPosition}
            toTop={toTop}
          />
        </ListContent>
        <DragOverlay visible={isDropping} hint={false} />
      </div>
      <BatchActionBar
        selectedCount={entries.length}
        selectAll={entries.length === rows.count}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={barActionsOf(actions)}
        moreActions={moreActionsOf(actions)}
      />
      <Menu
        open={menuPosition !== undefined}
        position={menuPosition}
        items={isAny ? groupActions(selectionMenu, actions) : pageMenuOf(pageActions)}
        onClose={() => setMenuPosition(undefined)}
      />
      {recent.dialogs}
    </div>
  );
}
