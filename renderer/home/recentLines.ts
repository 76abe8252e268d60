import { feedEntryKey } from '../feed/feedSlice';
import type { RecentFeedDay, RecentFeedEntry } from '../feed/records';
import type { ListLine } from '../fileList/rows/sectionLines';

/** In pixels, as the styles draw them. */
const heights = { firstHeading: 24, heading: 32, row: 56, pictures: 146, more: 44 };

/** A day's heading, a row, or the button for the rest of a day. */
export type RecentLine = ListLine & { dayId: number } & (
    | { kind: 'heading' | 'more' }
    | { kind: 'row'; entry: RecentFeedEntry }
  );

export const recentLines = (days: readonly RecentFeedDay[]): RecentLine[] =>
  days.flatMap(({ dayId, entries, hasMore }, place): RecentLine[] => [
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
