import { type ReactNode, useEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { ActivePageContext, useIsActivePage } from '../../foundation/page/activePage';
import { EmptyState, LoadErrorState, NoticeBar, RetryButton } from '../../kit';
import { ListWaitContext } from './ListBars';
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
  /** What to say when there is nothing to list. A narrow list has no picture. */
  empty: { picture?: null; title: string; hint?: string; action?: ReactNode };
  onRetry: () => unknown;
  /** The list itself. */
  children: ReactNode;
}

/** What was there stays that long while a list is loaded. In milliseconds. */
const patience = 250;

/** The rows of a page, or why there are none. */
export function ListContent({ count, isLoading, failure, empty, onRetry, children }: ListContentProps) {
  const isWaiting = count === 0 && isLoading && !failure;
  const isLate = useIsLate(isWaiting);
  const isActive = useIsActivePage();
  const before = useRef<ReactNode>(undefined);
  const content =
    count > 0 || isWaiting ? (
      children
    ) : (
      <div className="list-content__notice">
        {failure ? (
          <LoadErrorState message={failure.message} hint={failure.reason} onRetry={onRetry} />
        ) : (
          <EmptyState isRow={!empty.action} {...empty} />
        )}
      </div>
    );
  if (!isWaiting) before.current = content;
  const isBefore = isWaiting && !isLate && before.current !== undefined;
  return (
    <>
      {count > 0 && failure && <OutdatedNotice failure={failure} onRetry={onRetry} />}
      <div className="list-content" inert={isBefore}>
        <ActivePageContext value={isActive && !isBefore}>
          <ListWaitContext value={isWaiting && !isBefore ? (isLate ? 'bars' : 'nothing') : undefined}>
            {isBefore ? before.current : content}
          </ListWaitContext>
        </ActivePageContext>
      </div>
    </>
  );
}

function OutdatedNotice({ failure, onRetry }: { failure: ListFailure; onRetry: () => unknown }) {
  const error = failure.reason || failure.message;
  return (
    <div className="list-content__outdated">
      <NoticeBar
        isNews
        theme={failure.isPartial ? 'danger' : undefined}
        text={
          failure.isPartial
            ? translate('加载失败：{{error}}', { error })
            : translate('显示的是上次的内容。{{reason}}', { reason: error })
        }
        action={<RetryButton variant="text" size="small" onRetry={onRetry} />}
      />
    </div>
  );
}

function useIsLate(isWaiting: boolean): boolean {
  const [isLate, setLate] = useState(false);
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => setLate(true), patience);
    return () => {
      clearTimeout(timer);
      setLate(false);
    };
  }, [isWaiting]);
  return isLate;
}
