import { DomainError } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { failureText } from '../foundation/network/failureText';
import type { SearchPage } from './mapSearchResult';
import type { SearchHit } from './records';

export class SearchError extends DomainError {
  override name = 'SearchError';
}

/** What the store holds of the list. */
interface ListedHits {
  keyword: string;
  status: 'idle' | 'loading' | 'loaded' | 'error';
  hasMore: boolean;
  serverContext: string;
  loadingMore: boolean;
}

type ShownPage = Omit<SearchPage, 'hits'> & { items: SearchHit[] };

interface HitListNeeds {
  ask(query: { keyword: string; serverContext?: string }): Promise<SearchPage>;
  listed(): ListedHits;
  show: {
    searching(keyword: string): void;
    results(page: ShownPage): void;
    loadingMore(isLoading: boolean): void;
    more(page: ShownPage): void;
    error(text: string): void;
  };
}

const nothing: ShownPage = { items: [], hasMore: false, total: 0, serverContext: '' };

/** Hits for one keyword after the other, each list page by page. An answer that comes after a newer search is dropped. */
export class HitList {
  private turn = 0;
  /** What the hits on screen were found for. */
  private shownKeyword = '';

  constructor(private readonly needs: HitListNeeds) {}

  async search(keyword: string): Promise<SearchHit[]> {
    const { ask, listed, show } = this.needs;
    const turn = ++this.turn;
    // The page that is on its way belongs to the list before.
    if (listed().loadingMore) show.loadingMore(false);
    show.searching(keyword);
    return this.take(turn, () => ask({ keyword }), {
      done: page => {
        this.shownKeyword = keyword;
        show.results(page);
      },
      failed: () => {
        if (this.shownKeyword !== keyword) show.results(nothing);
      },
    });
  }

  async loadMore(): Promise<SearchHit[]> {
    const { ask, listed, show } = this.needs;
    const { keyword, status, hasMore, serverContext, loadingMore } = listed();
    if (status !== 'loaded' || !hasMore || loadingMore) return [];
    show.loadingMore(true);
    return this.take(this.turn, () => ask({ keyword, serverContext }), {
      done: show.more,
      failed: () => show.loadingMore(false),
    });
  }

  private async take(
    turn: number,
    ask: () => Promise<SearchPage>,
    on: { done(page: ShownPage): void; failed(): void },
  ): Promise<SearchHit[]> {
    try {
      const { hits: items, ...page } = await ask();
      if (turn !== this.turn) return [];
      on.done({ items, ...page });
      return items;
    } catch (cause) {
      if (turn !== this.turn) return [];
      const message = cause instanceof Error ? failureText(cause) : translate('搜索请求失败');
      on.failed();
      this.needs.show.error(message);
      throw new SearchError({ code: 'search/failed', message, cause });
    }
  }
}
