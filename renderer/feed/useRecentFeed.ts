import { useLayoutEffect, useMemo } from 'react';
import { useService } from '../foundation/container/useService';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import { useRetries } from '../foundation/network/useRetries';
import { useIsActivePage } from '../foundation/page/activePage';
import { useAppSelector } from '../foundation/store/appState';
import { type FeedService, feedServiceToken } from './FeedService';

/** What was done lately, and what a screen can do about it. What fails to load is asked for again by itself. */
export function useRecentFeed() {
  const service = useService(feedServiceToken);
  const list = useAppSelector(state => state.feed);
  const isActive = useIsActivePage();
  const calls = useMemo(() => feedCalls(service), [service]);
  const hideItems = useAsyncAction(calls.hideItems, { trackState: false });

  // Before the first frame, which shows what was listed the last time.
  useLayoutEffect(() => void service.initializeRecent().catch(() => {}), [service]);
  const state = list.error !== undefined ? 'failed' : list.loading ? 'other' : 'done';
  useRetries(isActive ? state : 'other', calls.loadMore);

  return { ...list, ...calls, hideItems };
}

const feedCalls = (service: FeedService) => ({
  loadRecent: () => service.loadRecent(),
  hideItems: (feedIds: string[]) => service.hideItems(feedIds),
  loadFeedFiles: service.loadFeedFiles.bind(service),
  loadDayMore: (dayId: number) => service.loadDayMore(dayId),
  // The screen learns of failures from the list itself.
  loadMore: () =>
    service.loadMore().then(
      () => {},
      () => {},
    ),
  reload: () =>
    service.reload().then(
      () => {},
      () => {},
    ),
  /** What lies above it stays as it is while the list is loaded again. */
  noteLastShownDay: (dayId: number) => service.noteLastShownDay(dayId),
});
