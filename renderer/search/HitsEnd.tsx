import { useInfiniteScrollSentinel } from '../fileList/useInfiniteScrollSentinel';
import { translate } from '../foundation/i18n/i18n';
import { Loading, RetryButton } from '../kit';
import type { HitRows } from './useHitRows';
import {
  useNoteSearchHasMore,
  useNoteSearchLoadingMore,
  useSearch,
  useSearchHasMore,
  useSearchLoadingMore,
} from './useSearch';

/** Loads the next page when it comes near, and says how the list goes on. */
export function HitsEnd({ hits }: { hits: HitRows }) {
  const { rows, status, isSearching, error, refresh } = hits;
  const { loadMore, loadMoreNotes } = useSearch();
  const hasMore = useSearchHasMore();
  const hasMoreNotes = useNoteSearchHasMore();
  const isLoading = [useSearchLoadingMore(), useNoteSearchLoadingMore(), isSearching].includes(true);
  const marker = useInfiniteScrollSentinel(() => {
    if (isSearching) return;
    void loadMore.run();
    void loadMoreNotes.run();
  });
  return (
    <div className="hits-end">
      {status === 'error' ? (
        <>
          {error}
          <RetryButton onRetry={refresh} />
        </>
      ) : isLoading ? (
        <Loading size="small" text={translate('加载中...')} />
      ) : (
        !hasMore && !hasMoreNotes && translate('已显示全部结果')
      )}
      {/* A new marker after each page: the old one may never have left the view. */}
      <span key={`${rows.count} ${isSearching}`} ref={marker} />
    </div>
  );
}
