import { harbelFileSearch } from '../../common/wire/harbelFileSearch';
import { passEmptyPages } from '../foundation/request/passEmptyPages';
import type { RequestService } from '../foundation/request/RequestService';
import { mapSearchResult, type SearchPage } from './mapSearchResult';

export const searchPageSize = 50;

interface SearchQuery {
  keyword: string;
  /** Where the page before ended. */
  serverContext?: string;
  count?: number;
}

/** Finds files, folders and notes by a part of their name. */
export class SearchApi {
  constructor(private readonly request: Pick<RequestService, 'webapp'>) {}

  searchByKeyword(query: SearchQuery): Promise<SearchPage> {
    return this.search(0, query);
  }

  searchNotes(query: SearchQuery): Promise<SearchPage> {
    return this.search(10, query);
  }

  private async search(
    type: 0 | 10,
    { keyword, serverContext = '', count = searchPageSize }: SearchQuery,
  ): Promise<SearchPage> {
    const read = async (local_context: string) =>
      mapSearchResult(
        await this.request.webapp({
          ...harbelFileSearch.FileSearchbyKeyWord,
          data: { key_word: keyword, local_context, type, suffix: 0, count },
        }),
      );
    // All hits of a page may be of kinds that this client doesn't know.
    const page = await passEmptyPages(serverContext, read, ({ hits, total, hasMore, serverContext: next }) =>
      !hits.length && (total > 0 || serverContext) && hasMore ? next : undefined,
    );
    // Without a place to go on from, the first page would come again. And behind pages without hits nothing follows, whether
    // or not the service says so.
    return { ...page, hasMore: page.hasMore && page.hits.length > 0 && page.serverContext !== '' };
  }
}
