import { ListCache } from '../../drive/listing/ListCache';
import type { LibraryFile } from '../../fileList/kinds/LibraryFile';
import type { LibraryViewKey } from '../../fileList/kinds/typeTabs';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { DomainError, messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { failureText } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import type { LibraryApi, LibraryFilePage } from './LibraryApi';
import { type LibraryCursor, libraryActions } from './librarySlice';

export class LibraryListFailedError extends DomainError {
  override name = 'LibraryListFailedError';
  readonly viewKey: LibraryViewKey;

  constructor({ viewKey, cause }: { viewKey: LibraryViewKey; cause: unknown }) {
    super({
      code: 'library/list_failed',
      message: messageOf(cause) ? failureText(cause) : translate('library 列表请求失败'),
      cause,
    });
    this.viewKey = viewKey;
  }
}

interface LibraryServiceNeeds {
  api: Pick<LibraryApi, 'listView' | 'listFavorites'>;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
}

export const libraryServiceToken = createServiceToken<LibraryService>('LibraryService');

/** Files of one kind from all folders, page by page. Screens see them in the store's `library` slice. */
export class LibraryService {
  private readonly cache = new ListCache<LibraryFile, { cursor: LibraryCursor; finished: boolean }>({
    maxEntries: 11,
    ttlMs: 300_000,
    itemKeyExtractor: file => file.fileId,
  });
  /** Counts refreshes and changes. */
  private moment = 0;
  /** The moment that each view shows. What was asked for before would take it back. */
  private readonly shownMoments = new Map<LibraryViewKey, number>();
  private isOver = false;

  constructor(private readonly needs: LibraryServiceNeeds) {}

  /** What is known of the view shows at once, and is asked for again when it is old. */
  async listView(viewKey: LibraryViewKey): Promise<void> {
    const cached = this.cache.get(viewKey);
    if (cached) {
      this.show(libraryActions.listFulfilledFirst({ viewKey, items: cached.items, ...cached.meta! }));
      if (this.cache.isStale(viewKey)) void this.refreshView(viewKey).catch(() => {});
      return;
    }
    this.show(libraryActions.viewReset({ viewKey }));
    this.show(libraryActions.listStarted({ viewKey }));
    await this.orReject(viewKey, () => this.refreshView(viewKey));
  }

  /** Asks for as many files as are shown, or a long list would end in the middle of what somebody reads. */
  async refreshView(viewKey: LibraryViewKey): Promise<void> {
    const askedAt = ++this.moment;
    const shownCount = this.cache.get(viewKey)?.items.length ?? 0;
    const items: LibraryFile[] = [];
    let page: LibraryFilePage | undefined;
    do {
      page = await this.needs.api.listView(viewKey, page?.version);
      items.push(...page.items);
    } while (!page.finished && items.length < shownCount);
    if (askedAt < (this.shownMoments.get(viewKey) ?? 0)) {
      this.cache.markStale(viewKey);
      return;
    }
    this.shownMoments.set(viewKey, askedAt);
    const end = endOf(page);
    this.cache.set(viewKey, items, end);
    this.show(libraryActions.listFulfilledFirst({ viewKey, items, ...end }));
  }

  async loadMore(viewKey: LibraryViewKey): Promise<void> {
    const view = this.viewOf(viewKey);
    if (!view?.initialized || view.finished || view.loading) return;
    const version = String(view.cursor.value);
    this.show(libraryActions.listStarted({ viewKey }));
    await this.orReject(viewKey, async () => {
      const page = await this.needs.api.listView(viewKey, version);
      // The list may have been loaded again, and go on elsewhere.
      if (this.viewOf(viewKey)?.cursor.value !== version) return;
      // Else a refresh that is under way would be in vain.
      if (page.items.length) this.noteChange(viewKey);
      const end = endOf(page);
      this.cache.set(viewKey, [...(this.cache.get(viewKey)?.items ?? []), ...page.items], end);
      this.show(libraryActions.listFulfilledMore({ viewKey, items: page.items, ...end }));
    });
  }

  /** The latest first, and no more than one page. */
  async listFavorites(): Promise<Pick<LibraryFilePage, 'items' | 'finished'>> {
    try {
      return await this.needs.api.listFavorites();
    } catch (cause) {
      throw new DomainError({
        code: 'library/favorite_list_failed',
        message: translate('收藏夹列表请求失败'),
        cause,
      });
    }
  }

  /** Files have changed elsewhere: each view is asked for again when it is shown next. */
  markStale(): void {
    for (const viewKey of Object.keys(this.needs.store.getState().library.views))
      this.cache.markStale(viewKey);
  }

  patchItem(viewKey: LibraryViewKey, fileId: string, fields: Partial<LibraryFile>): void {
    this.noteChange(viewKey);
    this.cache.patch(viewKey, fileId, fields);
    this.show(libraryActions.patchItem({ viewKey, fileId, patch: fields }));
  }

  removeItems(viewKey: LibraryViewKey, fileIds: string[]): void {
    this.noteChange(viewKey);
    this.cache.removeItems(viewKey, fileIds);
    this.show(libraryActions.itemsRemoved({ viewKey, fileIds }));
  }

  dispose(): void {
    this.isOver = true;
  }

  private async orReject(viewKey: LibraryViewKey, load: () => Promise<void>): Promise<void> {
    try {
      await load();
    } catch (cause) {
      const error = new LibraryListFailedError({ viewKey, cause });
      this.show(libraryActions.listRejected({ viewKey, error: error.message }));
      throw error;
    }
  }

  private viewOf(viewKey: LibraryViewKey) {
    return this.needs.store.getState().library.views[viewKey];
  }

  private noteChange(viewKey: LibraryViewKey): void {
    this.shownMoments.set(viewKey, ++this.moment);
  }

  /** An answer for the account before isn't for the one that is signed in now. */
  private show(action: Parameters<AppStore['dispatch']>[0]): void {
    if (!this.isOver) this.needs.store.dispatch(action);
  }
}

const endOf = ({ version, finished }: LibraryFilePage) => ({
  cursor: { kind: 'serverVersion', value: version } as const,
  finished,
});
