import { createServiceToken } from '../foundation/container/ServiceContainer';
import { translate } from '../foundation/i18n/i18n';
import { needed } from '../foundation/request/needed';
import { passEmptyPages } from '../foundation/request/passEmptyPages';
import type { AppStore } from '../foundation/store/appState';
import type { FeedLocalStore } from './FeedLocalStore';
import { RecentFeedHideFailedError, RecentFeedListFailedError } from './feedErrors';
import { type FeedPage, feedActions, withoutFeeds } from './feedSlice';
import { mapFeedFile, mapRecentFeedDays, mergeFeedDays } from './mapRecentFeed';
import type { RecentFeedApi } from './RecentFeedApi';
import type { FeedAction, RecentFeedDay, RecentFeedItem } from './records';

interface FeedServiceNeeds {
  api: RecentFeedApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  snapshots: Pick<FeedLocalStore, 'getDays' | 'saveDays'>;
  /** Names the session; nothing while nobody is signed in. */
  getSession(): string | undefined;
}

export const feedServiceToken = createServiceToken<FeedService>('FeedService');

const filesAtOnce = 100;
const mostPages = 200;

/** What the account has done lately, day by day. Screens see it in the store's `feed` slice. */
export class FeedService {
  /** The session whose list the slice holds. */
  private shownSession?: string;
  /** The newest days as the service sent them. They are kept where the list has become too long for that. */
  private firstPage?: FeedPage;
  private loading?: Promise<RecentFeedDay[]>;
  private nextReload?: Promise<RecentFeedDay[]>;
  /** What was asked for before a row was hidden still has it. */
  private readonly hidden = new Set<string>();
  /** The newest days couldn't be loaded, so those that are shown may be old. */
  private isOutdated = false;
  /** What each screen shows last. A reload reaches down to it, so that nothing moves there. */
  private readonly lastShownDays = new Set<{ dayId: number }>();
  private isOver = false;

  constructor(private readonly needs: FeedServiceNeeds) {}

  /** The list of the last time shows at once. */
  async initializeRecent(): Promise<RecentFeedDay[]> {
    const session = this.session();
    if (session === undefined) return [];
    if (session === this.shownSession) {
      if (this.loading) return this.loading;
      if (this.slice.initialized) return this.slice.days;
    } else {
      if (this.shownSession !== undefined) this.needs.store.dispatch(feedActions.reset());
      this.shownSession = session;
      this.firstPage = undefined;
      this.loading = undefined;
    }
    const known = this.slice.initialized ? undefined : this.needs.snapshots.getDays();
    if (known) this.needs.store.dispatch(feedActions.restoreFromCache(known));
    return this.loadRecent();
  }

  /** From the newest day. */
  loadRecent(): Promise<RecentFeedDay[]> {
    return this.loading ? this.reload() : this.load(Number.POSITIVE_INFINITY);
  }

  /** After a change: an answer that is on its way may be from before. */
  reload(): Promise<RecentFeedDay[]> {
    this.nextReload ??= this.loadAfterOthers();
    return this.nextReload;
  }

  async loadMore(): Promise<RecentFeedDay[]> {
    const session = this.session();
    if (session === undefined) return [];
    if (this.loading) return this.loading;
    if (this.isOutdated) return this.reload();
    const { initialized, finished, loading, serverVersion } = this.slice;
    if (!initialized) console.warn('[FeedService] loadMore: 尚未初始化，请先调用 loadRecent()');
    if (!initialized || finished || loading) return [];

    this.needs.store.dispatch(feedActions.listStarted());
    // The list may have been loaded again meanwhile, and go on elsewhere.
    const fits = () => session === this.session() && this.slice.serverVersion === serverVersion;
    try {
      const page = await this.pageAfter({ days: [], serverVersion, finished });
      if (!fits()) return [];
      const days = mergeFeedDays(this.slice.days, page.days);
      return this.show(feedActions.listFulfilledMore({ ...page, days }));
    } catch (cause) {
      if (!fits()) return [];
      throw this.rejected(cause);
    }
  }

  async loadDayMore(dayId: number): Promise<void> {
    const session = this.session();
    const day = this.slice.days.find(day => day.dayId === dayId);
    if (session === undefined || this.loading || !day?.hasMore) return;
    try {
      const { entries, dayServerVersion, hasMore = false } = await this.moreOf(day);
      if (session !== this.session()) return;
      // The list may have been loaded again meanwhile, and the day go on elsewhere.
      const shown = this.slice.days.find(day => day.dayId === dayId);
      if (shown?.dayServerVersion !== day.dayServerVersion) return this.loadDayMore(dayId);
      this.show(feedActions.dayMoreFulfilled({ dayId, newEntries: entries, dayServerVersion, hasMore }));
    } catch (error) {
      if (session === this.session()) console.warn(`[FeedService] loadDayMore(${dayId}) 失败:`, error);
    }
  }

  /** Their rows vanish at once, and come back when the service refuses. */
  async hideItems(feedIds: string[]): Promise<boolean> {
    const session = this.session();
    if (session === undefined) return false;
    if (!feedIds.length) return true;
    for (const id of feedIds) this.hidden.add(id);
    // Where nothing is left to scroll, nobody else asks for older days.
    if (!this.show(feedActions.entriesRemoved({ feedIds })).length) void this.loadMore().catch(() => {});
    try {
      await this.needs.api.batchDelRecentFeedItem(feedIds);
      return session === this.session();
    } catch (cause) {
      for (const id of feedIds) this.hidden.delete(id);
      if (session !== this.session()) return false;
      await this.reload();
      throw new RecentFeedHideFailedError(cause);
    }
  }

  /** All files of a group of pictures, of which the list has only the first. */
  async loadFeedFiles({ feedId, feedMtime, feedType, source }: FeedAction): Promise<RecentFeedItem[]> {
    const files: RecentFeedItem[] = [];
    try {
      let version = '';
      for (let page = 0; page < mostPages; page += 1) {
        const answer = await this.needs.api.getFeedDetail(feedId, version, filesAtOnce);
        const found = answer.feed_info?.file_list ?? [];
        files.push(...found.map(file => mapFeedFile(file, { feedId, feedMtime, feedType, source })));
        const { finish_flag, server_version: next } = answer;
        // The service may never say which page is the last.
        if (finish_flag || !next || (!found.length && next === version)) break;
        version = next;
      }
      return files;
    } catch (cause) {
      throw new RecentFeedListFailedError(cause, translate('获取照片组文件列表失败'));
    }
  }

  /** Answers what takes it back. */
  noteLastShownDay(dayId: number): () => void {
    const note = { dayId };
    this.lastShownDays.add(note);
    return () => void this.lastShownDays.delete(note);
  }

  dispose(): void {
    this.isOver = true;
  }

  private get slice() {
    return this.needs.store.getState().feed;
  }

  private session(): string | undefined {
    return this.isOver ? undefined : this.needs.getSession();
  }

  /** What is asked for in one turn is asked for once. */
  private async loadAfterOthers(): Promise<RecentFeedDay[]> {
    do await this.loading?.catch(() => {});
    while (this.loading);
    this.nextReload = undefined;
    return this.load(Math.min(...Array.from(this.lastShownDays, ({ dayId }) => dayId)));
  }

  private load(lastDay: number): Promise<RecentFeedDay[]> {
    const load = this.readList(lastDay).finally(() => {
      if (this.loading === load) this.loading = undefined;
    });
    this.loading = load;
    return load;
  }

  /** The newest days, down to this one. */
  private async readList(lastDay: number): Promise<RecentFeedDay[]> {
    const session = this.session();
    if (session === undefined) return [];
    const { store } = this.needs;
    const { initialized, error } = this.slice;
    if (!initialized) store.dispatch(feedActions.reset());
    // A list that is there just stays until the new one comes.
    if (!initialized || error !== undefined) store.dispatch(feedActions.listStarted());
    try {
      const firstPage = await this.pageAfter({ days: [], serverVersion: '', finished: false });
      let list = firstPage;
      while (session === this.session() && !list.finished && (list.days.at(-1)?.dayId ?? 0) > lastDay)
        list = await this.pageAfter(list);

      // No day gets shorter on the screen, also when it has grown only now.
      const isCut = ({ dayId, hasMore, entries: { length } }: RecentFeedDay) =>
        hasMore &&
        dayId >= lastDay &&
        this.slice.days.some(day => day.dayId === dayId && day.entries.length > length);
      for (let day = list.days.find(isCut); day; day = list.days.find(isCut))
        list = { ...list, days: mergeFeedDays(list.days, [await this.moreOf(day)]) };
      if (session !== this.session()) return [];
      this.isOutdated = false;
      this.firstPage = firstPage;
      return this.show(feedActions.listFulfilledFirst(list));
    } catch (cause) {
      if (session !== this.session()) return [];
      this.isOutdated = true;
      throw this.rejected(cause);
    }
  }

  private async pageAfter({ days, serverVersion }: FeedPage): Promise<FeedPage> {
    const page = await passEmptyPages(
      serverVersion,
      version => this.readPage(version),
      next => (hasRows(next) || next.finished ? undefined : next.serverVersion),
    );
    // Behind a page without rows nothing follows, whether or not the service says so.
    return { ...page, days: mergeFeedDays(days, page.days), finished: page.finished || !hasRows(page) };
  }

  private async readPage(version: string): Promise<FeedPage> {
    const answer = await this.needs.api.getDayList(version);
    // A day that has lost its rows may lack the list of them. When all lists are there but can't be read, the answer is
    // damaged, and what is known stays.
    if (answer.feed_list?.length)
      needed(answer.feed_list.find(day => day.feed_items || !('feed_items' in day)));
    const { server_version: serverVersion = '', finish_flag } = answer;
    // Without a place to go on from, the newest days would come again.
    return {
      days: mapRecentFeedDays(answer),
      serverVersion,
      finished: finish_flag === true || !serverVersion,
    };
  }

  private async moreOf({ dayId, dayServerVersion }: RecentFeedDay): Promise<RecentFeedDay> {
    const answer = await this.needs.api.getDayDetail(dayServerVersion, dayId);
    const day = {
      day_feed_id: dayId,
      day_server_version: answer.server_version || dayServerVersion,
      has_more: answer.has_more ?? false,
      feed_items: answer.feed_items,
    };
    return mapRecentFeedDays({ feed_list: [day] })[0]!;
  }

  private show(change: Parameters<AppStore['dispatch']>[0]): RecentFeedDay[] {
    const { firstPage, needs } = this;
    const { store, snapshots } = needs;
    const feedIds = [...this.hidden];
    store.dispatch(change);
    if (feedIds.length) store.dispatch(feedActions.entriesRemoved({ feedIds }));
    const { days, serverVersion, finished } = this.slice;
    const shorter = firstPage ? [{ ...firstPage, days: withoutFeeds(firstPage.days, feedIds) }] : [];
    snapshots.saveDays({ days, serverVersion, finished }, ...shorter);
    return days;
  }

  private rejected(cause: unknown): RecentFeedListFailedError {
    const error = new RecentFeedListFailedError(cause);
    this.needs.store.dispatch(feedActions.listRejected({ error: error.message }));
    return error;
  }
}

const hasRows = ({ days }: FeedPage): boolean =>
  days.some(({ entries, hasMore }) => entries.length || hasMore);
