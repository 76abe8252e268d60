import { unknownSize } from '../../common/diskItem';
import type { Loose } from '../../common/wire/command';
import type { SearchAnswer, SearchResult } from '../../common/wire/harbelFileSearch';
import { extOfName, onlineDocUrlOf } from '../foundation/helpers/fileTypes';
import { normalizeThumbUrl } from '../foundation/helpers/thumbUrl';
import type { SearchHit } from './records';

export interface SearchPage {
  hits: SearchHit[];
  hasMore: boolean;
  total: number;
  serverContext: string;
}

export const mapSearchResult = (answer: Loose<SearchAnswer>): SearchPage => ({
  hits: (answer.search_result_list ?? []).flatMap(result => mapSearchHit(result) ?? []),
  // Some services write it as a number.
  hasMore: Number(answer.finish_flag ?? 0) !== 1,
  total: answer.total_number ?? 0,
  serverContext: answer.server_context ?? '',
});

/** Nothing for what this client doesn't know. */
function mapSearchHit(result: Loose<SearchResult>): SearchHit | undefined {
  const { type, file_item: file, dir_item: dir, note_item: note, search_high_light_info: marks } = result;
  const highlights = marks?.key_word_high_light ?? [];
  if (type === 1 && file) {
    const { filename = '', ext_info } = file;
    return {
      type: 'file',
      key: file.file_id ?? '',
      name: filename,
      parentKey: file.pdir_key ?? '',
      grandParentKey: file.ppdir_key,
      size: file.file_size ?? unknownSize,
      modifyTime: file.file_mtime ?? 0,
      fileType: extOfName(filename),
      highlights,
      thumbUrl: normalizeThumbUrl(ext_info?.https_url || ext_info?.thumb_url || undefined),
      valdrenDocsUrl: onlineDocUrlOf(ext_info),
    };
  }
  if (type === 2 && dir) {
    return {
      type: 'dir',
      key: dir.dir_key ?? '',
      name: dir.dir_name ?? '',
      parentKey: dir.pdir_key ?? '',
      grandParentKey: dir.ppdir_key,
      size: 0,
      modifyTime: dir.dir_mtime ?? 0,
      highlights,
    };
  }
  if (type === 3 && note) {
    const basic = note.note_basic_info;
    return {
      type: 'note',
      key: basic?.note_id ?? note.note_id ?? '',
      name: basic?.note_title ?? note.note_title ?? note.title ?? '',
      parentKey: '',
      size: 0,
      modifyTime: basic?.note_mtime ?? note.modify_time ?? 0,
      highlights,
      summary: basic?.note_summary ?? note.abstract,
      highlightSummary: typeof marks?.summary === 'string' ? marks.summary : undefined,
    };
  }
  return undefined;
}
