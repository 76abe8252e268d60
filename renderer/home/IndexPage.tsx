import { useRef } from 'react';
import { useRecentFeed } from '../feed/useRecentFeed';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { DragOverlay } from '../fileList/controls/DragOverlay';
import { ListContent } from '../fileList/controls/ListContent';
import {
  barActionsOf,
  type FileActions,
  fileKeysOf,
  groupActions,
  moreActionsOf,
  pageMenuOf,
} from '../fileList/fileMenus';
import { useSelectedRows } from '../fileList/rows/useListRows';
import { usePageShortcuts } from '../fileList/rows/usePageShortcuts';
import { useDropFiles } from '../fileList/useDropFiles';
import { usePageMenu } from '../fileList/usePageMenu';
import { NewMenu } from '../files/NewMenu';
import { UploadMenu } from '../files/UploadMenu';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { attempt } from '../kit/message/attempt';
import { RecentList } from './RecentList';
import { ShortcutCards } from './ShortcutCards';
import { useRecentActions } from './useRecentActions';
import { useRecentLines } from './useRecentLines';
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
  const toTop = useRef<(behavior: ScrollBehavior) => void>(null);

  const { lines, rows } = useRecentLines(feed.days);
  const { selection, selectedItems: entries, clearSelection } = useSelectedRows(rows);
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const recent = useRecentActions({ feed, entries, selected: selection.selected, clearSelection });
  const { actions, openFolder } = recent;
  const isDropping = useDropFiles(recent.takeDropped);

  const refresh = async () => {
    toTop.current?.('instant');
    await attempt(feed.loadRecent);
  };
  const pageActions: FileActions = {
    uploadFiles: actions.uploadFiles,
    uploadFolder: actions.uploadFolder,
    refresh: useRefreshShortcut(() => void refresh()),
  };
  const { offlineDownload } = actions;

  const isAny = entries.length > 0;
  usePageShortcuts({
    ...fileKeysOf(actions, entries.length),
    onSelectAll: () => selection.setAll(true),
  });

  return (
    <div className="home-page" {...pageEvents}>
      <h1 className="vd-unseen">{translate('首页')}</h1>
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
          count={lines.length}
          isLoading={!feed.initialized || feed.loading}
          failure={
            lines.length > 0 || feed.error === undefined
              ? undefined
              : { message: translate('最近列表请求失败'), reason: feed.error }
          }
          empty={{ title: translate('暂无最近文件'), hint: translate('上传或新建文件夹后会显示在这里') }}
          onRetry={feed.loadMore}
        >
          <RecentList
            feed={feed}
            lines={lines}
            rows={rows}
            selection={selection}
            recent={recent}
            onMenu={openMenu}
            toTop={toTop}
          />
        </ListContent>
        <DragOverlay visible={isDropping} hint={false} />
      </div>
      <BatchActionBar
        selectedCount={entries.length}
        selectAll={entries.length === rows.count}
        hasMore={!feed.finished || feed.days.some(day => day.hasMore)}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={barActionsOf(actions)}
        moreActions={moreActionsOf(actions)}
      />
      {menuOf(isAny ? groupActions(selectionMenu, actions) : pageMenuOf(pageActions))}
      {recent.dialogs}
    </div>
  );
}
