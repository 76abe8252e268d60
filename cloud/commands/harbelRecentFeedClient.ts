import type {
  FeedDir,
  FeedFile,
  FeedItem,
  harbelRecentFeedClient,
} from '../../common/wire/harbelRecentFeedClient';
import type { Cloud } from '../Cloud';
import { thumbAddress } from '../contents/thumbs';
import { text, whole } from '../fields';
import { Refusal } from '../refusal';
import type { Feed } from '../store/ActivityTable';
import type { DriveNode } from '../store/NodeTable';
import { fileEntry, grandParentOf } from './entries';
import { basicInfo } from './harbelNote';
import type { Rows } from './row';

const daysAtOnce = 5;
const feedsOfDay = 10;
const moreFeedsOfDay = 50;
const filesOfFeed = 9;
const end = Number.MAX_SAFE_INTEGER;

export const recentFeedRows: Rows<typeof harbelRecentFeedClient> = {
  GetRecentFeedDayList({ uid }, { local_version }, cloud) {
    const before = numberOf(local_version, end);
    const days = cloud.store.activity.days(uid, before, daysAtOnce + 1);
    const page = days.slice(0, daysAtOnce);
    return {
      feed_list: page.map(day => {
        const { server_version, ...rest } = feedPage(uid, day, '', feedsOfDay, cloud);
        return { day_feed_id: day, day_server_version: server_version, ...rest };
      }),
      // The last day that was sent: new rows move nothing.
      server_version: String(page.at(-1) ?? text(local_version)),
      finish_flag: days.length <= daysAtOnce,
    };
  },

  GetRecentFeedDayDetail({ uid }, { local_version, day_feed_id }, cloud) {
    return feedPage(uid, numberOf(day_feed_id), text(local_version), moreFeedsOfDay, cloud);
  },

  PageGetRecentFeedDetail({ uid }, { feed_id, local_version, count: asked }, cloud) {
    const count = whole(asked, { from: 1, to: 500, or: 100 });
    const after = numberOf(local_version, 0);
    const found = cloud.store.activity.nodesOf(uid, numberOf(feed_id), after, count + 1);
    const page = found.slice(0, count);
    return {
      feed_info: { file_list: page.map(node => feedFile(uid, node, cloud)) },
      server_version: String(page.at(-1)?.number ?? after),
      finish_flag: found.length <= count,
    };
  },

  BatchDelRecentFeedItem({ uid }, { feed_id_list }, { store }) {
    if (!Array.isArray(feed_id_list)) throw new Refusal(199004);
    store.activity.hide(
      uid,
      feed_id_list.map(id => numberOf(id)),
    );
    return {};
  },
};

/** Of an id or a version. An empty version has a meaning of its own. */
function numberOf(value: string | undefined, whenEmpty?: number): number {
  if (text(value) === '' && whenEmpty !== undefined) return whenEmpty;
  if (!/^\d{1,15}$/.test(text(value))) throw new Refusal(199004);
  return Number(value);
}

function feedPage(uid: number, day: number, version: string, count: number, cloud: Cloud) {
  const [time, id] = version ? version.split('_') : [];
  const after = { time: numberOf(time ?? '', end), id: numberOf(id ?? '', end) };
  const found = cloud.store.activity.feeds(uid, day, after, count + 1);
  const page = found.slice(0, count);
  const last = page.at(-1);
  return {
    feed_items: page.map(feed => feedItem(uid, feed, cloud)),
    server_version: last ? `${last.time}_${last.id}` : version,
    has_more: found.length > count,
  };
}

function feedItem(uid: number, feed: Feed, cloud: Cloud): FeedItem {
  const { activity, notes } = cloud.store;
  const nodes = activity.nodesOf(uid, feed.id, 0, filesOfFeed);
  return {
    feed_id: String(feed.id),
    feed_ctime: feed.created,
    feed_mtime: feed.time,
    feed_type: feed.type,
    source: feed.source,
    file_total_num: feed.total,
    feed_detail: {
      file_list: nodes.filter(node => !node.is_dir).map(node => feedFile(uid, node, cloud)),
      dir_list: nodes.filter(node => node.is_dir).map(feedDir),
      note_list: feed.note === null ? [] : [{ note_basic_info: basicInfo(notes.get(uid, feed.note), cloud) }],
    },
  };
}

function feedFile(uid: number, node: DriveNode, cloud: Cloud): FeedFile {
  const { file_sha, ext_info, ...entry } = fileEntry(node, grandParentOf(node, cloud), cloud);
  const thumb = thumbAddress(uid, node, cloud);
  return {
    ...entry,
    signature: file_sha,
    ext_info: { ...ext_info, ...(thumb && { thumb_url: thumb, https_url: thumb }) },
  };
}

const feedDir = (node: DriveNode): FeedDir => ({
  dir_key: node.key,
  dir_name: node.name,
  dir_ctime: node.created,
  dir_mtime: node.modified,
  pdir_key: node.parent,
});
