import { useMemo } from 'react';
import { feedEntryKey } from '../feed/feedSlice';
import type { RecentFeedDay, RecentFeedEntry } from '../feed/records';
import type { ListLine } from '../fileList/rows/sectionLines';
import type { ListRows } from '../fileList/rows/useListRows';

/** In pixels, as the styles draw them. */
const heights = { firstHeading: 24, heading: 32, row: 56, pictures: 146, more: 44 };

/** A day's heading, a row, or the button for the rest of a day. */
export type RecentLine = ListLine & { dayId: number } & (
    | { kind: 'heading' | 'more' }
    | { kind: 'row'; entry: RecentFeedEntry }
  );

/** What was done, as lines of a list, and its rows alone. */
export function useRecentLines(days: readonly RecentFeedDay[]) {
  const lines = useMemo(() => recentLines(days), [days]);
  const rows = useMemo((): ListRows<RecentFeedEntry> => {
    const drawn = lines.filter(line => line.kind === 'row');
    return {
      count: drawn.length,
      idAt: index => drawn[index]!.key,
      itemAt: index => drawn[index]!.entry,
    };
  }, [lines]);
  return { lines, rows };
}

const recentLines = (days: readonly RecentFeedDay[]): RecentLine[] => {
  const filled = days.filter(({ entries, hasMore }) => entries.length || hasMore);
  return filled.flatMap(({ dayId, entries, hasMore }, place): RecentLine[] => [
    {
      kind: 'heading',
      key: `day ${dayId}`,
      dayId,
      height: place ? heights.heading : heights.firstHeading,
      rowCount: 0,
    },
    ...entries.map(
      (entry): RecentLine => ({
        kind: 'row',
        // One file may have several rows.
        key: feedEntryKey(entry),
        dayId,
        entry,
        height: entry.kind === 'aggregated-photos' ? heights.pictures : heights.row,
        rowCount: 1,
      }),
    ),
    ...(hasMore
      ? [{ kind: 'more', key: `more ${dayId}`, dayId, height: heights.more, rowCount: 0 } as const]
      : []),
  ]);
};
