/** One day of recent activity. */
export interface RecentFeedDay {
  dayId: number;
  /** Where the day's next page begins. */
  dayServerVersion: string;
  entries: RecentFeedEntry[];
  hasMore?: boolean;
}

export type RecentFeedEntry = RecentFeedItem | AggregatedPhotos;

export interface FeedAction {
  feedId: string;
  feedMtime: number;
  feedType: string;
  /** The client that acted, such as "web" or "ios". */
  source: string;
}

export interface RecentFeedItem extends FeedAction {
  kind: 'file' | 'note' | 'dir';
  entryId: string;
  name: string;
  size?: number;
  ctime: number;
  mtime: number;
  pdirKey?: string;
  ppdirKey?: string;
  dirKey?: string;
  thumbUrl?: string;
  signature?: string;
  valdrenDocsUrl?: string;
}

/** Several pictures that came at once. */
export interface AggregatedPhotos extends FeedAction {
  kind: 'aggregated-photos';
  feedCtime: number;
  files: RecentFeedItem[];
  /** May be more than `files` holds. */
  totalCount: number;
}
