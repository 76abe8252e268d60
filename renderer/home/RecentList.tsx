import { type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import { feedEntryKey } from '../feed/feedSlice';
import type { RecentFeedEntry } from '../feed/records';
import type { useRecentFeed } from '../feed/useRecentFeed';
import { gridRoles } from '../fileList/controls/gridRoles';
import { ListBody } from '../fileList/controls/ListBody';
import { ListEnd } from '../fileList/controls/ListEnd';
import { OpenProgressCell } from '../fileList/controls/OpenProgressCell';
import { dayBounds } from '../fileList/kinds/listTime';
import type { ListRows } from '../fileList/rows/useListRows';
import { indexOfRow, type RowSelection } from '../fileList/rows/useRowSelection';
import { useSectionList } from '../fileList/rows/useSectionList';
import { translate } from '../foundation/i18n/i18n';
import { Button, NameField } from '../kit';
import { useNativeOpen } from '../transfer/nativeEdit/useNativeOpen';
import { RecentRow } from './RecentRow';
import type { RecentLine } from './recentLines';
import { homeDayLabel } from './recentTexts';
import type { useRecentActions } from './useRecentActions';

interface RecentListProps {
  feed: ReturnType<typeof useRecentFeed>;
  lines: readonly RecentLine[];
  rows: ListRows<RecentFeedEntry>;
  selection: RowSelection;
  recent: ReturnType<typeof useRecentActions>;
  onMenu: (position: { x: number; y: number }) => void;
  /** Leads to the newest day. */
  toTop: Ref<(behavior: ScrollBehavior) => void>;
}

export function RecentList({ feed, lines, rows, selection, recent, onMenu, toTop }: RecentListProps) {
  const { openEntry, openFile, prelaunchPlayer, naming, leaving } = recent;
  const forEntry = (act: (entry: RecentFeedEntry) => void) => (id: string) => {
    const index = indexOfRow(rows, id);
    if (index >= 0) act(rows.itemAt(index));
  };
  const { listProps, start, end, lastInView, scrollToTop } = useSectionList({
    lines,
    rows,
    selection,
    onClick: forEntry(prelaunchPlayer),
    onOpen: forEntry(openEntry),
    onMenu,
  });
  useImperativeHandle(toTop, () => scrollToTop);
  const lastDay = lines[lastInView]?.dayId;
  const { noteLastShownDay } = feed;
  useEffect(() => noteLastShownDay(lastDay), [lastDay, noteLastShownDay]);

  const { openingFiles, cancelOpen } = useNativeOpen();
  const bounds = dayBounds();
  const drawRow = (entry: RecentFeedEntry) => {
    const id = feedEntryKey(entry);
    const file = entry.kind === 'aggregated-photos' ? undefined : entry;
    const opening = file && openingFiles[file.entryId];
    return (
      <RecentRow
        key={id}
        entry={entry}
        bounds={bounds}
        selected={selection.selected.has(id)}
        dimmed={file !== undefined && leaving.has(file.entryId)}
        progressSlot={
          opening && <OpenProgressCell openState={opening} onCancel={() => void cancelOpen(file.entryId)} />
        }
        nameField={
          file &&
          id === naming.editedId && (
            <NameField
              value={file.name}
              label={translate('重命名')}
              select={file.kind === 'dir' ? 'all' : 'stem'}
              draft={naming.draft}
              onCommit={name => naming.commit(file, name)}
              onCancel={naming.cancel}
            />
          )
        }
        onToggle={selection.toggle}
        onPictureClick={(picture, others) => openFile(picture, () => others)}
      />
    );
  };

  // A new marker for the end of each list: it may never have left the view.
  const list = useRef({ days: feed.days, number: 0 });
  if (list.current.days !== feed.days) list.current = { days: feed.days, number: list.current.number + 1 };
  return (
    <ListBody
      {...listProps}
      attributes={gridRoles.grid}
      margin={20}
      end={
        <ListEnd
          count={list.current.number}
          isLoading={feed.loading}
          isFinished={feed.finished}
          error={feed.error}
          endText={translate('没有更多了')}
          onMore={feed.loadMore}
          onRetry={feed.loadMore}
        />
      }
    >
      {lines.slice(start, end).map(line =>
        line.kind === 'row' ? (
          drawRow(line.entry)
        ) : line.kind === 'heading' ? (
          <div key={line.key} {...gridRoles.row} className="home-page__day" style={{ height: line.height }}>
            <span {...gridRoles.cell}>{homeDayLabel(line.dayId)}</span>
          </div>
        ) : (
          <div key={line.key} {...gridRoles.row} className="home-page__more">
            <span {...gridRoles.cell}>
              <Button variant="text" size="small" onClick={() => feed.loadDayMore(line.dayId)}>
                {translate('查看更多')}
              </Button>
            </span>
          </div>
        ),
      )}
    </ListBody>
  );
}
