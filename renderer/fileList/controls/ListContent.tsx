import type { ReactNode } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { EmptyState, LoadErrorState, NoticeBar, RetryButton, Skeleton } from '../../kit';
import './ListContent.css';

/** Why a list isn't there, or not as it is now. */
export interface ListFailure {
  message: string;
  reason?: string;
  /** What is there is as it is now, and only the rest is missing. */
  isPartial?: boolean;
}

interface ListContentProps {
  /** Of the rows that are there. */
  count: number;
  isLoading: boolean;
  failure: ListFailure | undefined;
  /** What to say when there is nothing to list. */
  empty: { title: string; hint?: string };
  onRetry: () => unknown;
  /** The list itself. */
  children: ReactNode;
}

/** The rows of a page, or why there are none. */
export function ListContent({ count, isLoading, failure, empty, onRetry, children }: ListContentProps) {
  if (count > 0) {
    const error = failure?.reason || failure?.message || '';
    return (
      <>
        {failure && (
          <div className="list-content__outdated">
            <NoticeBar
              theme={failure.isPartial ? 'danger' : undefined}
              text={
                failure.isPartial
                  ? translate('加载失败：{{error}}', { error })
                  : translate('显示的是上次的内容。{{reason}}', { reason: error })
              }
              action={<RetryButton variant="text" size="small" onRetry={onRetry} />}
            />
          </div>
        )}
        {children}
      </>
    );
  }
  return (
    <div className="list-content__notice">
      {failure ? (
        <LoadErrorState message={failure.message} hint={failure.reason} onRetry={onRetry} />
      ) : isLoading ? (
        <Skeleton />
      ) : (
        <EmptyState {...empty} />
      )}
    </div>
  );
}
