import type { Loose } from '../../../common/wire/command';
import { harbelFileLibClient, type LibPageAnswer } from '../../../common/wire/harbelFileLibClient';
import type { LibraryFile } from '../../fileList/kinds/LibraryFile';
import type { LibraryViewKey } from '../../fileList/kinds/typeTabs';
import { passEmptyPages } from '../../foundation/request/passEmptyPages';
import type { RequestService } from '../../foundation/request/RequestService';
import { toLibraryFile } from './toLibraryFile';

/** What the service calls the files of a view. */
const profiles: Record<LibraryViewKey, { lib_id: number; group_id?: number; suffix_list?: string[] }> = {
  'doc:all': { lib_id: 1, group_id: 0 },
  'doc:word': { lib_id: 1, suffix_list: ['doc', 'docx'] },
  'doc:excel': { lib_id: 1, group_id: 2, suffix_list: ['xls', 'xlsx'] },
  'doc:ppt': { lib_id: 1, group_id: 3, suffix_list: ['ppt', 'pptx'] },
  'doc:pdf': { lib_id: 1, group_id: 4, suffix_list: ['pdf'] },
  'doc:valdrenDoc': { lib_id: 1, group_id: 50 },
  'doc:valdrenSheet': { lib_id: 1, group_id: 51 },
  pic: { lib_id: 2, group_id: 0 },
  video: { lib_id: 4 },
  music: { lib_id: 3 },
};

const favorites = { lib_id: 101, load_type: 0, local_version: '0', group_id: 0 };
const count = 100;

export interface LibraryFilePage {
  items: LibraryFile[];
  finished: boolean;
  /** Where the next page begins. */
  version: string;
}

/** Lists files from all folders of the drive. */
export class LibraryApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  /** Without a version, the first page. The newest come first. */
  async listView(viewKey: LibraryViewKey, version = ''): Promise<LibraryFilePage> {
    const view = { ...profiles[viewKey], sort_type: 1, is_desc_order: true, count };
    const read = (local_version: string) =>
      this.request.webapp({
        ...harbelFileLibClient.LibNewPageListGet,
        data: { ...view, local_version },
      });
    const answer = await passEmptyPages(version, read, ({ FileItem_items, finish_flag, server_version }) =>
      FileItem_items?.length || finish_flag ? undefined : server_version,
    );
    // Without a place to go on from, the first page would come again, for ever.
    return toPage(answer, answer.finish_flag === true || !answer.server_version);
  }

  /** Those that were marked last. */
  async listFavorites(): Promise<LibraryFilePage> {
    const data = { ...favorites, count };
    const answer = await this.request.webapp({ ...harbelFileLibClient.LibInfoListGet, data });
    return toPage(answer, Boolean(answer.finish_flag));
  }
}

function toPage(answer: Loose<LibPageAnswer>, isLast: boolean): LibraryFilePage {
  const items = (answer.FileItem_items ?? []).map(toLibraryFile);
  // After an empty page the next one would be asked for from the same place, for ever.
  return { items, finished: isLast || !items.length, version: answer.server_version ?? '' };
}
