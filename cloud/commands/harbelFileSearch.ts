import type { harbelFileSearch, SearchAnswer, SearchResult } from '../../common/wire/harbelFileSearch';
import type { Cloud } from '../Cloud';
import { text, whole } from '../fields';
import type { DriveNode } from '../store/NodeTable';
import { dirEntry, fileEntry, grandParentOf } from './entries';
import { basicInfo } from './harbelNote';
import type { Rows } from './row';

const maxCount = 500;

export const fileSearchRows: Rows<typeof harbelFileSearch> = {
  FileSearchbyKeyWord({ uid, main }, data, cloud) {
    const keyword = text(data.key_word);
    if (!keyword) return nothing;
    const count = whole(data.count, { from: 1, to: maxCount, or: 50 });
    // The number of the last hit: what has gone or come since then moves no other.
    const after = Number(text(data.local_context)) || undefined;
    const { store } = cloud;
    const place = { after, count: count + 1 };
    if (data.type === 10) {
      const { notes, total } = store.notes.search(uid, keyword, place);
      return pageOf(notes, count, total, note => ({
        type: 3,
        note_item: { note_basic_info: basicInfo(note, cloud) },
        search_high_light_info: { key_word_high_light: [keyword], summary: note.excerpt },
      }));
    }
    store.inboxes.endExpired(uid);
    const { nodes, total } = store.nodes.search(main, keyword, place);
    return pageOf(nodes, count, total, node => ({
      ...resultOf(node, cloud),
      search_high_light_info: { key_word_high_light: [keyword] },
    }));
  },
};

const nothing = { search_result_list: [], total_number: 0, finish_flag: true, server_context: '' };

/** Of hits with one more than asked for, if there are more. */
function pageOf<Hit extends { number: number }>(
  hits: Hit[],
  count: number,
  total_number: number,
  resultOf: (hit: Hit) => SearchResult,
): SearchAnswer {
  const page = hits.slice(0, count);
  return {
    search_result_list: page.map(resultOf),
    total_number,
    finish_flag: hits.length <= count,
    server_context: String(page.at(-1)?.number ?? ''),
  };
}

function resultOf(node: DriveNode, cloud: Cloud): Omit<SearchResult, 'search_high_light_info'> {
  const above = grandParentOf(node, cloud);
  if (node.is_dir) return { type: 2, dir_item: dirEntry(node, above) };
  const { thumb_url, ...entry } = fileEntry(node, above, cloud, { thumbsFor: node.uid });
  return {
    type: 1,
    file_item: { ...entry, ext_info: { ...entry.ext_info, ...(thumb_url && { thumb_url }) } },
  };
}
