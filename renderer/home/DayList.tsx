import { type ReactNode, type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import type { RecentFeedEntry } from '../feed/records';
import type { useRecentFeed } from '../feed/useRecentFeed';
import { gridRoles, gridSize } from '../fileList/controls/gridRoles';
import { ListBody } from '../fileList/controls/ListBody';
import { ListEnd } from '../fileList/controls/ListEnd';
import { forItemsOf, type ListRows } from '../fileList/rows/useListRows';
import type { RowInput } from '../fileList/rows/useRowInput';
import { useSectionList } from '../fileList/rows/useSectionList';
import { translate } from '../foundation/i18n/i18n';
import { BusyButton } from '../kit';
import type { RecentLine } from './useRecentLines';
import './DayList.css';

interface DayListProps extends Pick<RowInput, 'selection' | 'onMenu'> {
  feed: ReturnType<typeof useRecentFeed>;
  lines: readonly RecentLine[];
  rows: ListRows<RecentFeedEntry>;
  labelOf: (dayId: number) => string;
  drawRow: (entry: RecentFeedEntry, rowIndex: number) => ReactNode;
  onClick: (entry: RecentFeedEntry) => void;
  onOpen: (entry: RecentFeedEntry) => void;
  /** The page itself says why a list doesn't go on. */
  isErrorElsewhere?: boolean;
  /** Leads to the newest day. */
  toTop?: Ref<(behavior: ScrollBehavior) => void>;
}

/** What was done lately, under the headings of its days. It loads older days when it comes to its end. */
export function DayList({
  feed,
  lines,
  rows,
  labelOf,
  drawRow,
  isErrorElsewhere,
  toTop,
  ...on
}: DayListProps) {
  const forEntry = forItemsOf(rows);
  const { listProps, start, end, lastInView, scrollToTop } = useSectionList({
    ...on,
    lines,
    rows,
    onClick: forEntry(on.onClick),
    onOpen: forEntry(on.onOpen),
  });
  useImperativeHandle(toTop, () => scrollToTop);
  const lastDay = lines[lastInView]?.dayId;
  const { noteLastShownDay } = feed;
  useEffect(
    () => (lastDay === undefined ? undefined : noteLastShownDay(lastDay)),
    [lastDay, noteLastShownDay],
  );

  // A new marker for the end of each list: it may never have left the view.
  const list = useRef({ days: feed.days, number: 0 });
  if (list.current.days !== feed.days) list.current = { days: feed.days, number: list.current.number + 1 };
  return (
    <ListBody
      {...listProps}
      attributes={{
        ...(on.selection ? gridRoles.grid : gridRoles.plainGrid),
        ...gridSize({ label: translate('最近'), rowCount: lines.length }),
      }}
      margin={20}
      end={
        !(isErrorElsewhere && feed.error) && (
          <ListEnd
            count={list.current.number}
            isLoading={feed.loading}
            isFinished={feed.finished}
            error={feed.error}
            endText={translate('没有更多了')}
            onMore={feed.loadMore}
            onRetry={feed.loadMore}
          />
        )
      }
    >
      {lines.slice(start, end).map((line, offset) =>
        line.kind === 'row' ? (
          drawRow(line.entry, start + offset + 1)
        ) : line.kind === 'heading' ? (
          <div key={line.key} {...gridRoles.row} className="day-list__day" style={{ height: line.height }}>
            <span {...gridRoles.cell}>{labelOf(line.dayId)}</span>
          </div>
        ) : (
          <div
            key={line.key}
            {...gridRoles.row}
            className="day-list__more"
            data-below-row={lines[start + offset - 1]?.key}
          >
            <span {...gridRoles.cell}>
              <BusyButton variant="text" size="small" onClick={() => feed.loadDayMore(line.dayId)}>
                {translate('查看更多')}
              </BusyButton>
            </span>
          </div>
        ),
      )}
    </ListBody>
  );
}
