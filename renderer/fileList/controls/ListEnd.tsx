import { translate } from '../../foundation/i18n/i18n';
import { Loading, RetryButton } from '../../kit';
import { useInfiniteScrollSentinel } from '../useInfiniteScrollSentinel';
import './ListEnd.css';

interface ListEndProps {
  /** Of the rows so far. */
  count: number;
  isLoading: boolean;
  isFinished: boolean;
  /** Why the next page didn't come. */
  error: string | undefined;
  loadingText?: string;
  /** What stands below the last row of all. */
  endText?: string;
  onMore: () => void;
  onRetry: () => unknown;
}

/** For the `end` of a list. It loads the next page when it comes near, and says how the list goes on. */
export function ListEnd({
  count,
  isLoading,
  loadingText = translate('加载中…'),
  isFinished,
  error,
  endText,
  onMore,
  onRetry,
}: ListEndProps) {
  const marker = useInfiniteScrollSentinel(
    () => {
      if (!isLoading && !isFinished && error === undefined) onMore();
    },
    { rootMargin: '1000px' },
  );
  return (
    <div className="list-end">
      {/* A new marker after each page: the old one may never have left the view. */}
      <span key={`${count} ${isLoading} ${isFinished}`} ref={marker} />
      {isLoading && <Loading size="small" text={loadingText} />}
      {isFinished && error === undefined && endText}
      {error !== undefined && (
        <>
          {translate('加载失败：{{error}}', { error })}
          <RetryButton size="small" onRetry={onRetry} />
        </>
      )}
    </div>
  );
}
