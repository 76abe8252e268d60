import { ListCache } from '../../drive/listing/ListCache';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { RequestProtocolError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { failureText, withReason } from '../../foundation/network/failureText';
import { orIfDone } from '../../foundation/network/orIfDone';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { NotSupportedError } from '../../foundation/platform/registry';
import type { AppStore } from '../../foundation/store/appState';
import type { ListPage } from '../../foundation/store/reducerTools';
import { beaconShareCreate } from '../../telemetry/usageBeacon';
import type { ShareCreateInput, ShareItem, ShareResult } from '../records';
import { shareActions, sharePageSize } from '../shareSlice';
import type { ShareApi } from './ShareApi';
import {
  ShareDeleteFailedError,
  ShareLinkActionFailedError,
  ShareListFailedError,
  SharePwdFailedError,
} from './shareErrors';

interface ShareServiceNeeds {
  api: ShareApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  platform: Pick<PlatformAdapter, 'clipboard' | 'shell'>;
}

export const shareServiceToken = createServiceToken<ShareService>('ShareService');

const listKey = 'list';

/** Makes, lists and ends the account's share links. Screens see the list in the store's `share` slice. */
export class ShareService {
  /** The newest load from the beginning; what belongs to an older one is out of date. */
  private turn = 0;
  /** Ends with the last change to the links, however that goes. */
  private lastChange: Promise<unknown> = Promise.resolve();
  private isOver = false;
  private readonly cache = new ListCache<ShareItem, { finished: boolean }>({
    maxEntries: 1,
    ttlMs: 300_000,
    itemKeyExtractor: ({ shareKey }) => shareKey,
  });

  constructor(private readonly needs: ShareServiceNeeds) {}

  /** A list that is known shows at once. */
  async loadShares(): Promise<ShareItem[]> {
    const known = this.cache.get(listKey);
    this.turn += 1;
    if (!known?.items.length) return this.loadPage(() => 0, shareActions.listFulfilledFirst);

    const { items, meta } = known;
    const finished = meta?.finished ?? false;
    this.show(shareActions.listFulfilledFirst({ items, nextOffset: items.length, finished }));
    if (this.cache.isStale(listKey)) void this.refreshSharesInBackground();
    return items;
  }

  /** For the next showing: the list on the screen stays as it is. */
  async refreshSharesInBackground(): Promise<void> {
    try {
      const { items, hasMore } = await this.ask(() => 0);
      this.cache.set(listKey, items, { finished: !hasMore });
    } catch {
      // The old list is still there, and the next showing tries again.
    }
  }

  invalidateAndReload(): Promise<ShareItem[]> {
    this.forgetList();
    return this.loadShares();
  }

  /** Something that may be shared has gone or come back. The next showing asks which links still lead anywhere. */
  forgetList(): void {
    this.cache.invalidate(listKey);
  }

  async loadMore(): Promise<ShareItem[]> {
    const { initialized, finished, loading } = this.list;
    if (!initialized) console.warn('[ShareService] loadMore called before loadShares; ignored');
    if (!initialized || finished || loading) return [];
    return this.loadPage(() => this.list.nextOffset, shareActions.listFulfilledMore);
  }

  createShare(input: ShareCreateInput): Promise<ShareResult> {
    return this.change(async () => {
      const { api } = this.needs;
      const made = await api.createShare(input).catch(cause => {
        this.noteFailure(cause);
        throw new ShareLinkActionFailedError(cause, withReason(translate('创建分享失败'), cause));
      });
      // The service need not repeat it, and a link without a name is shown as one that leads nowhere.
      made.shareName ||= input.shareName;
      const code = input.sharePwd?.trim();
      let failure: unknown;
      if (code) {
        try {
          await api.createSharePwd(made.shareKey, code);
          made.sharePwd = code;
        } catch (cause) {
          failure = cause;
        }
      }
      this.listNew(made, input);
      if (failure) {
        this.noteFailure(failure);
        throw new SharePwdFailedError(
          failure,
          translate('分享链接已创建，但提取码设置失败，请在「我的分享」中重新设置'),
        );
      }
      return made;
    });
  }

  /** Links that the service refuses to end stay in the list. */
  cancelShares(shareKeys: readonly string[]): Promise<true> {
    return this.change<true>(async () => {
      const end = () => this.needs.api.deleteShares(shareKeys);
      // Links that have ended may be ended again, and the answer is the same.
      const cancelled = await orIfDone(end(), end).catch(cause => {
        this.noteFailure(cause);
        throw new ShareDeleteFailedError(cause, withReason(translate('取消分享失败'), cause));
      });
      this.show(shareActions.itemsRemoved({ shareKeys: cancelled }));
      this.cache.removeItems(listKey, cancelled);
      // No row is left whose end could ask for the next ones.
      if (!this.list.items.length) void this.loadMore().catch(() => {});
      if (shareKeys.some(key => !cancelled.includes(key))) throw new ShareDeleteFailedError();
      return true;
    });
  }

  createSharePassword(shareKey: string, code: string): Promise<true> {
    return this.changeCode(shareKey, code, () => this.needs.api.createSharePwd(shareKey, code));
  }

  modifySharePassword(shareKey: string, code: string): Promise<true> {
    return this.changeCode(shareKey, code, () => this.needs.api.modifySharePwd(shareKey, code));
  }

  cancelSharePassword(shareKey: string): Promise<true> {
    return this.changeCode(shareKey, '', () => this.needs.api.deleteSharePwd(shareKey));
  }

  async copyLink(text: string): Promise<true> {
    try {
      await this.needs.platform.clipboard.writeText(text);
      return true;
    } catch (cause) {
      throw new ShareLinkActionFailedError(cause, translate('复制失败'));
    }
  }

  async openExternal(address: string): Promise<true> {
    const { shell } = this.needs.platform;
    if (!shell) throw new NotSupportedError('shell.openExternal');
    try {
      await shell.openExternal(address);
      return true;
    } catch (cause) {
      throw new ShareLinkActionFailedError(cause, translate('打开失败'));
    }
  }

  dispose(): void {
    this.isOver = true;
  }

  private get list() {
    return this.needs.store.getState().share;
  }

  /** What is still under way when the account signs out must not show in the list of the next one. */
  private show(action: Parameters<AppStore['dispatch']>[0]): void {
    if (!this.isOver) this.needs.store.dispatch(action);
  }

  private async loadPage(
    offset: () => number,
    fulfilled: (page: ListPage<ShareItem>) => Parameters<AppStore['dispatch']>[0],
  ): Promise<ShareItem[]> {
    const { turn } = this;
    this.show(shareActions.listStarted());
    try {
      const { items, hasMore, nextOffset } = await this.ask(offset);
      if (turn !== this.turn) return [];
      this.show(fulfilled({ items, nextOffset, finished: !hasMore }));
      this.cache.set(listKey, this.list.items, { finished: !hasMore });
      return items;
    } catch (cause) {
      if (turn !== this.turn) return [];
      this.show(shareActions.listRejected({ error: failureText(cause) }));
      throw new ShareListFailedError(cause);
    }
  }

  /** A change moves the links to other places. An answer from before its end is asked for again. */
  private async ask(offsetOf: () => number) {
    for (;;) {
      const { lastChange } = this;
      await lastChange;
      const offset = offsetOf();
      const page = await this.needs.api.listShares(offset, sharePageSize);
      if (lastChange === this.lastChange) return { ...page, nextOffset: offset + page.items.length };
    }
  }

  private change<Result>(run: () => Promise<Result>): Promise<Result> {
    const change = run();
    this.lastChange = Promise.allSettled([this.lastChange, change]);
    return change;
  }

  /** Unless the service has refused, it may have done it, and only its answer got lost. */
  private noteFailure(cause: unknown): void {
    if (cause instanceof RequestProtocolError) return;
    this.cache.invalidate(listKey);
    if (this.list.initialized) void this.loadShares().catch(() => {});
  }

  private changeCode(shareKey: string, sharePwd: string, send: () => Promise<void>): Promise<true> {
    return this.change<true>(async () => {
      await send().catch(cause => {
        this.noteFailure(cause);
        throw new SharePwdFailedError(cause, withReason(translate('分享密码操作失败'), cause));
      });
      this.show(shareActions.pwdUpdated({ shareKey, sharePwd }));
      this.cache.patch(listKey, shareKey, { sharePwd });
      return true;
    });
  }

  private listNew(
    made: ShareResult,
    { fileList, dirList = [], noteList = [], expiredTime }: ShareCreateInput,
  ) {
    const { shareKey, shareName, shortUrl, rawUrl, sharePwd } = made;
    const item: ShareItem = {
      shareKey,
      shareName,
      shortUrl,
      rawUrl,
      sharePwd,
      viewCnt: 0,
      downCnt: 0,
      createTime: Math.floor(Date.now() / 1000),
      type: 1,
      fileCount: fileList.length,
      dirCount: dirList.length,
      remainTime: -1,
      expiredTime: expiredTime ?? 0,
    };
    this.show(shareActions.itemPrepended(item));
    this.cache.addItems(listKey, [item]);
    const what = noteList.length ? 'notes' : dirList.length ? 'folder' : 'document';
    beaconShareCreate(sharePwd ? 'secret' : 'public', what);
  }
}
