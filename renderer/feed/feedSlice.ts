import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { authActions } from '../foundation/account/authSlice';
import { loadingSteps, patch, plain, withNew, without } from '../foundation/store/reducerTools';
import type { RecentFeedDay, RecentFeedEntry } from './records';

export interface FeedPage {
  days: RecentFeedDay[];
  serverVersion: string;
  finished: boolean;
}

/** Recent activity, grouped by day. */
export interface FeedState extends FeedPage {
  loading: boolean;
  error: string | undefined;
  initialized: boolean;
}

const initialState: FeedState = {
  days: [],
  serverVersion: '',
  finished: false,
  loading: false,
  error: undefined,
  initialized: false,
};

export const feedEntryKey = (entry: RecentFeedEntry) =>
  entry.kind === 'aggregated-photos' ? `aggregated:${entry.feedId}` : `${entry.feedId}:${entry.entryId}`;

export const withoutFeeds = (days: readonly RecentFeedDay[], feedIds: readonly string[]) =>
  days
    .map(day => {
      const entries = without(day.entries, feedIds, entry => entry.feedId);
      return entries.length === day.entries.length ? day : { ...day, entries };
    })
    // Of a day with more entries only the first are known.
    .filter(day => day.entries.length > 0 || day.hasMore);

declare module '../foundation/store/appState' {
  interface AppState {
    feed: FeedState;
  }
}

const slice = createSlice({
  name: 'feed',
  initialState,
  reducers: {
    ...loadingSteps,
    listFulfilledFirst: (_state, { payload }: PayloadAction<FeedPage>) => ({
      ...initialState,
      ...payload,
      initialized: true,
    }),
    /** The feed service has merged the pages. */
    listFulfilledMore(state, { payload }: PayloadAction<FeedPage>) {
      patch(state, { ...payload, loading: false, error: undefined });
    },
    reset: () => initialState,
    restoreFromCache(state, { payload }: PayloadAction<FeedPage>) {
      patch(state, { ...payload, initialized: true });
    },
    dayMoreFulfilled(
      state,
      {
        payload,
      }: PayloadAction<{
        dayId: number;
        newEntries: RecentFeedEntry[];
        dayServerVersion: string;
        hasMore: boolean;
      }>,
    ) {
      const day = state.days.find(({ dayId }) => dayId === payload.dayId);
      if (!day) return;
      day.entries = withNew(day.entries, payload.newEntries, feedEntryKey);
      day.dayServerVersion = payload.dayServerVersion;
      day.hasMore = payload.hasMore;
    },
    entriesRemoved(state, { payload }: PayloadAction<{ feedIds: string[] }>) {
      state.days = withoutFeeds(plain(state.days), payload.feedIds);
    },
  },
  extraReducers: builder => builder.addCase(authActions.loggedOut, () => initialState),
});

export const feedActions = slice.actions;
export const feedReducer = slice.reducer;
