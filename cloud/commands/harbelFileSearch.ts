import type { harbelFileSearch, SearchResult } from '../../common/wire/harbelFileSearch';
import type { Cloud } from '../Cloud';
import { text, whole } from '../fields';
import type { DriveNode } from '../store/NodeTable';
import { dirEntry, fileEntry, grandParentOf } from './entries';
import type { Rows } from './row';

const maxCount = 500;

export const fileSearchRows: Rows<typeof harbelFileSearch> = {
  FileSearchbyKeyWord({ uid, main }, data, cloud) {
    const keyword = text(data.key_word);
    const count = whole(data.count, { from: 1, to: maxCount, or: 50 });
    // There are no notes yet.
    if (!keyword || data.type === 10) return nothing;
    cloud.store.inboxes.endExpired(uid);
    // The number of the last hit: what has gone or come since then moves no other.
    const after = Number(text(data.local_context)) || undefined;
    const { nodes, total } = cloud.store.nodes.search(main, keyword, { after, count: count + 1 });
    const page = nodes.slice(0, count);
    return {
      search_result_list: page.map(node => ({
        ...resultOf(node, cloud),
        search_high_light_info: { key_word_high_light: [keyword] },
      })),
      total_number: total,
      finish_flag: nodes.length <= count,
      server_context: String(page.at(-1)?.number ?? ''),
    };
  },
};

const nothing = { search_result_list: [], total_number: 0, finish_flag: true, server_context: '' };

function resultOf(node: DriveNode, cloud: Cloud): Omit<SearchResult, 'search_high_light_info'> {
  const above = grandParentOf(node, cloud);
  if (node.is_dir) return { type: 2, dir_item: dirEntry(node, above) };
  const { thumb_url, ...entry } = fileEntry(node, above, cloud, { thumbsFor: node.uid });
  return {
    type: 1,
    file_item: { ...entry, ext_info: { ...entry.ext_info, ...(thumb_url && { thumb_url }) } },
  };
}
