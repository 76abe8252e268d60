import type { Loose } from '../../common/wire/command';
import type {
  FeedDay,
  FeedDayListAnswer,
  FeedDir,
  FeedFile,
  FeedItem,
  FeedNote,
} from '../../common/wire/harbelRecentFeedClient';
import { extOfName, onlineDocUrlOf } from '../foundation/helpers/fileTypes';
import { normalizeThumbUrl, noteThumbUrl } from '../foundation/helpers/thumbUrl';
import { needed } from '../foundation/request/needed';
import { feedEntryKey } from './feedSlice';
import type { AggregatedPhotos, FeedAction, RecentFeedDay, RecentFeedEntry, RecentFeedItem } from './records';

/** Those whose uploads are shown as one row. */
const pictures = new Set(['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp', 'svg', 'heic']);

export const isImageFileName = (name: string): boolean => pictures.has(extOfName(name) ?? '');

export function mapRecentFeedDays({ feed_list = [] }: Loose<FeedDayListAnswer>): RecentFeedDay[] {
  const days = new Map<number, RecentFeedDay>();
  for (const sent of feed_list) {
    const day = mapDay(sent);
    const entries = days.get(day.dayId)?.entries ?? [];
    days.set(day.dayId, { ...day, entries: [...entries, ...day.entries] });
  }
  return [...days.values()];
}

const mapDay = (day: Loose<FeedDay>): RecentFeedDay => ({
  dayId: needed(day.day_feed_id),
  dayServerVersion: day.has_more ? needed(day.day_server_version) : (day.day_server_version ?? ''),
  // Some services write it as a number, and then the list that is kept for the next time would count as damaged.
  hasMore: Boolean(day.has_more),
  entries: (day.feed_items ?? []).flatMap(mapFeedItem),
});

function mapFeedItem(item: Loose<FeedItem>): RecentFeedEntry[] {
  if (!item.feed_detail) return [];
  const { file_list = [], note_list = [], dir_list = [] } = item.feed_detail;
  const action = actionOf(item);
  const files = file_list.map(file => mapFeedFile(file, action));
  const isAlbum = files.length > 1 && files.every(({ name }) => isImageFileName(name));
  return [
    ...(isAlbum ? [aggregate(item, files)] : files),
    ...note_list.map(note => mapNote(note, action)),
    ...dir_list.map(dir => mapDir(dir, action)),
  ];
}

const actionOf = (item: Loose<FeedItem>): FeedAction => ({
  feedId: needed(item.feed_id),
  feedMtime: item.feed_mtime ?? 0,
  feedType: item.feed_type ?? '',
  source: item.source ?? '',
});

const aggregate = (item: Loose<FeedItem>, files: RecentFeedItem[]): AggregatedPhotos => ({
  kind: 'aggregated-photos',
  ...actionOf(item),
  feedCtime: item.feed_ctime ?? 0,
  files,
  totalCount: item.file_total_num ?? files.length,
});

export const mapFeedFile = (file: Loose<FeedFile>, action: FeedAction): RecentFeedItem => ({
  kind: 'file',
  ...action,
  entryId: needed(file.file_id),
  name: file.filename ?? '',
  size: file.file_size,
  ctime: file.file_ctime ?? 0,
  mtime: file.file_mtime ?? 0,
  pdirKey: file.pdir_key,
  ppdirKey: file.ppdir_key,
  signature: file.signature,
  thumbUrl: normalizeThumbUrl(file.ext_info?.thumb_url || file.ext_info?.https_url || undefined),
  valdrenDocsUrl: onlineDocUrlOf(file.ext_info),
});

const mapNote = ({ note_basic_info: note = {} }: Loose<FeedNote>, action: FeedAction): RecentFeedItem => ({
  kind: 'note',
  ...action,
  entryId: needed(note.note_id),
  name: note.note_title ?? '',
  ctime: note.note_ctime ?? 0,
  mtime: note.note_mtime ?? 0,
  thumbUrl: noteThumbUrl(note.thumb_url),
});

const mapDir = (dir: Loose<FeedDir>, action: FeedAction): RecentFeedItem => ({
  kind: 'dir',
  ...action,
  entryId: needed(dir.dir_key),
  dirKey: dir.dir_key,
  name: dir.dir_name ?? '',
  ctime: dir.dir_ctime ?? 0,
  mtime: dir.dir_mtime ?? 0,
  pdirKey: dir.pdir_key,
});

/** The newest day first. Of what both have, only groups of pictures are taken from the new ones: they grow. */
export function mergeFeedDays(current: RecentFeedDay[], incoming: RecentFeedDay[]): RecentFeedDay[] {
  const days = new Map(current.map(day => [day.dayId, day]));
  for (const day of incoming) {
    const entries = new Map(days.get(day.dayId)?.entries.map(entry => [feedEntryKey(entry), entry]));
    for (const entry of day.entries) {
      const key = feedEntryKey(entry);
      if (entry.kind === 'aggregated-photos' || !entries.has(key)) entries.set(key, entry);
    }
    days.set(day.dayId, { ...day, entries: [...entries.values()] });
  }
  return [...days.values()].sort((a, b) => b.dayId - a.dayId);
}
