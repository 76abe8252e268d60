import { useEffect, useRef } from 'react';
import { feedEntryKey } from '../feed/feedSlice';
import { useRecentFeed } from '../feed/useRecentFeed';
import { Breadcrumb } from '../fileList/controls/Breadcrumb';
import { ListContent } from '../fileList/controls/ListContent';
import { PageHeader } from '../fileList/controls/PageHeader';
import { ViewSwitch } from '../fileList/controls/ViewSwitch';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
import { DayList } from './DayList';
import { RecentFileRow } from './RecentFileRow';
import { recentDayLabel } from './recentTexts';
import { useOpenEntry } from './useOpenEntry';
import { useRecentLines } from './useRecentLines';
import './FilesRecentPage.css';

/** What was done lately as a plain list, to be opened and nothing else. */
export function FilesRecentPage() {
  const feed = useRecentFeed();
  const { lines, rows } = useRecentLines(feed.days);
  const { openEntry, prelaunchPlayer, preview } = useOpenEntry(feed);
  const openProgressOf = useOpenProgress();
  const { reload, error } = feed;
  useEffect(() => void reload(), [reload]);
  const toTop = useRef<(behavior: ScrollBehavior) => void>(null);
  useRefreshShortcut(() => {
    toTop.current?.('instant');
    void feed.loadRecent().catch(() => {});
  });

  const bounds = useDayBounds();
  return (
    <div className="files-recent-page">
      <PageHeader
        titleSlot={<Breadcrumb items={[{ key: 'root', label: translate('最近') }]} />}
        actionsSlot={<ViewSwitch mode="list" />}
      />
      <ListContent
        count={lines.length}
        isLoading={!feed.initialized || feed.loading}
        failure={
          error === undefined
            ? undefined
            : { message: translate('最近列表请求失败'), reason: error, isPartial: true }
        }
        empty={{ title: translate('暂无最近动态'), hint: translate('上传或新建文件夹后会显示在这里') }}
        onRetry={feed.loadMore}
      >
        <DayList
          feed={feed}
          lines={lines}
          rows={rows}
          labelOf={recentDayLabel}
          isErrorElsewhere
          toTop={toTop}
          onClick={prelaunchPlayer}
          onOpen={openEntry}
          drawRow={(entry, rowIndex) => {
            const progressSlot = entry.kind !== 'aggregated-photos' && openProgressOf(entry.entryId);
            return (
              <RecentFileRow
                key={feedEntryKey(entry)}
                entry={entry}
                rowIndex={rowIndex}
                bounds={bounds}
                progressSlot={progressSlot}
              />
            );
          }}
        />
      </ListContent>
      {preview}
    </div>
  );
}
