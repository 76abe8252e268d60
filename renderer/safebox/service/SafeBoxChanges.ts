import { batchesOf } from '../../drive/services/batches';
import { SafeBoxError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { isOfflineError } from '../../foundation/network/useAsyncAction';
import type { AppStore } from '../../foundation/store/appState';
import type { DriveItem, NamedItem, SafeBoxApi, SafeBoxPlace } from '../api/SafeBoxApi';
import type { SafeBoxFolder } from './SafeBoxFolder';
import type { PreparedMove, SafeBoxServiceNeeds } from './SafeBoxService';
import type { SafeBoxStatus } from './SafeBoxStatus';
import type { SafeToken } from './SafeToken';
import { failingWith, failureWith, refusalBy, refusalOf } from './safeBoxFailures';

interface ChangesNeeds extends Pick<SafeBoxServiceNeeds, 'prepareMoveIn' | 'onErased'> {
  api: SafeBoxApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  token: SafeToken;
  folder: SafeBoxFolder;
  status: SafeBoxStatus;
}

export type OnProgress = (done: number, total: number) => void;

/** How many items one command takes, so that people see it go on. */
const batchSize = 10;

/** In milliseconds: what was given up may still be done for a while. */
const laterLooks = [5000, 15_000, 40_000];

/** The last look is made again until the line is back: copies stay here as long as nobody can tell. */
async function followLate({ isDone, follow }: PreparedMove): Promise<void> {
  for (let look = 0; look < laterLooks.length; look++) {
    await new Promise(resolve => setTimeout(resolve, laterLooks[look]));
    try {
      if (await isDone()) return follow();
    } catch (error) {
      if (isOfflineError(error) && look === laterLooks.length - 1) look--;
    }
  }
}

/** Moves, renames and deletes. Whatever was done of it shows, also when the rest has failed. */
export class SafeBoxChanges {
  /** Moves into the box that wait or are on their way, by the keys of their items. */
  private readonly movingIn = new Map<string, Promise<void>>();

  constructor(private readonly needs: ChangesNeeds) {}

  /** The box may be locked. An empty destination is the box itself. Whoever asks twice gets the answer of the first time. */
  moveIn = (items: readonly DriveItem[], dstDirKey: string): Promise<void> => {
    const keys = items.map(({ key }) => key).join();
    const moving =
      this.movingIn.get(keys) ?? this.moveInOnce(items, dstDirKey).finally(() => this.movingIn.delete(keys));
    this.movingIn.set(keys, moving);
    return moving;
  };

  private async moveInOnce(items: readonly DriveItem[], dstDirKey: string): Promise<void> {
    const { store, status } = this.needs;
    const knownRefusal = refusalBy(store.getState().safeBox.setupStatus);
    if (knownRefusal) throw new knownRefusal.Failure();
    try {
      await this.sendIn(items, dstDirKey);
    } catch (error) {
      const refusal = refusalOf(error);
      if (!refusal) throw failureWith('move_in_failed', '移入保险箱失败', error);
      status.set(refusal.status);
      throw new refusal.Failure();
    }
  }

  moveOut = (items: readonly NamedItem[], dstDirKey: string): Promise<void> =>
    this.takeAway(items, from =>
      this.needs.token.ask(token => this.needs.api.moveOut(token, from, items, dstDirKey)),
    ).catch(failingWith('move_out_failed', '移出保险箱失败'));

  moveWithin = (items: readonly NamedItem[], to: SafeBoxPlace, onProgress?: OnProgress): Promise<void> =>
    this.takeAway(items, from =>
      this.inBatches(items, onProgress, batch =>
        this.needs.token.ask(token => this.needs.api.move(token, from, batch, to)),
      ),
    ).catch(failingWith('move_failed', '移动失败'));

  rename = (item: NamedItem, newName: string): Promise<void> =>
    this.change(from =>
      this.needs.token.ask(token => this.needs.api.rename(token, { ...from, item, newName })),
    ).catch(failingWith('rename_failed', '重命名失败'));

  /** Answers how many bytes it has freed. */
  remove = async (items: readonly NamedItem[], onProgress?: OnProgress): Promise<number> => {
    let freed = 0;
    let failed = 0;
    await this.takeAway(items, from =>
      this.inBatches(items, onProgress, async batch => {
        const result = await this.needs.token.ask(token => this.needs.api.remove(token, from, batch));
        freed += result.freedSpace;
        failed += result.failedCount;
      }),
    )
      .finally(this.needs.onErased)
      .catch(failingWith('delete_failed', '删除失败'));
    if (!failed) return freed;
    const message = translate('{{failedResultsCount}} 项删除失败', { failedResultsCount: failed });
    throw new SafeBoxError({ code: 'safeBox/delete_failed', message });
  };

  /** Uploads bring a token of their own, which counts while the box is locked. */
  createDir = async ({
    safeToken,
    ...folder
  }: SafeBoxPlace & { dirName: string; safeToken?: string }): Promise<{ dirKey: string; dirName: string }> =>
    this.needs.token
      .ask(
        token => this.needs.api.createDir(token, folder),
        this.needs.store.getState().safeBox.safeToken ?? (safeToken || undefined),
      )
      .catch(failingWith('create_dir_failed', '新建文件夹失败'));

  private async sendIn(items: readonly DriveItem[], dstDirKey: string): Promise<void> {
    const { api, store, token } = this.needs;
    const move = await this.needs.prepareMoveIn(items);
    const { safeToken } = store.getState().safeBox;
    try {
      await token.ask(held => api.moveIn({ items, dstDirKey, safeToken: held }), safeToken ?? '');
    } catch (error) {
      if (!isOfflineError(error)) throw error;
      const isDone = await move.isDone().catch(() => undefined);
      // They may lie in the box when nobody can tell.
      if (isDone === undefined) move.follow(false);
      if (!isDone) {
        void followLate(move);
        throw error;
      }
    }
    move.follow();
  }

  /** Done without an answer is done, too. */
  private takeAway(items: readonly NamedItem[], work: (from: SafeBoxPlace) => Promise<void>): Promise<void> {
    return this.change(async from => {
      try {
        await work(from);
      } catch (error) {
        const isThere = () => this.needs.folder.hasAny(from.pdirKey, items);
        if (!isOfflineError(error) || (await isThere().catch(() => true))) throw error;
      }
    });
  }

  private async change(work: (from: SafeBoxPlace) => Promise<void>): Promise<void> {
    const from = this.needs.folder.place;
    try {
      await work(from);
    } finally {
      await this.needs.folder.reload(from.pdirKey).catch(() => {});
    }
  }

  /** One after the other: a token may be renewed on the way. */
  private async inBatches(
    items: readonly NamedItem[],
    onProgress: OnProgress = () => {},
    work: (batch: NamedItem[]) => Promise<void>,
  ): Promise<void> {
    let done = 0;
    for (const batch of batchesOf(items, batchSize)) {
      await work(batch);
      done += batch.length;
      onProgress(done, items.length);
    }
  }
}
