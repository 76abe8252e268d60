import { channels } from '../../../bridge/channels';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { ApiError, messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { OfflineError } from '../model/errors';
import { noFailure } from '../model/failures';
import { localBaseName } from '../model/localPaths';
import type { OfflineTaskCompletedEvent } from '../model/records';
import type { TransferCore } from '../service/TransferCore';
import { transferActions } from '../transferSlice';
import type { TransferApi } from '../upload/TransferApi';
import type { OfflineBtSubmission, OfflineLinkParseResult, OfflineTorrentInfo } from './offlineRecords';
import { offlineTaskToSnapshot } from './offlineSnapshot';

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  transferApi: TransferApi;
  onOfflineTaskCompleted(event: OfflineTaskCompletedEvent): void;
}

const log = createLogger('TransferService');
const pollEveryMs = 10_000;

/** What is known of links whose answer got lost. */
const onlyAdded: OfflineLinkParseResult = { isMagnetUrl: false, hasDir: false };

const isAtWork = ({ status }: TransferTaskSnapshot) => status === 'running' || status === 'queued';

/** Downloads that the service makes by itself, into the drive. The list shows what it says of them. */
export class OfflineDownloads {
  private timer?: ReturnType<typeof setInterval>;
  private isPolling = false;
  private readonly announced = new Set<string>();
  /** Counts questions for the list, and changes to it. */
  private turn = 0;
  private shownTurn = 0;

  constructor(private readonly needs: Needs) {}

  async parseTorrent(localPath: string): Promise<OfflineTorrentInfo & { name: string }> {
    const { transferApi, platform } = this.needs;
    const torrentHex = await platform.ipc
      .invoke(channels.offline.readTorrentHex, localPath)
      .catch((cause: unknown) => {
        const message = translate('种子文件读取失败');
        throw new OfflineError({ code: 'transfer/offline_read_torrent_failed', message, cause });
      });
    const name = localBaseName(localPath, this.needs.core.usesWindowsPaths());
    const torrent = await transferApi
      .parseBtTorrent({ torrentName: name, torrentHex })
      .catch((cause: unknown) => {
        throw parseFailure(translate('解析种子出错，请重试'), cause);
      });
    return { ...torrent, name };
  }

  /** All but a magnet link is a task already when this answers. */
  async parseUrl(url: string): Promise<OfflineLinkParseResult> {
    const { transferApi } = this.needs;
    try {
      return (await this.add(() => transferApi.addUrlOfflineTask({ url }))) ?? onlyAdded;
    } catch (cause) {
      throw parseFailure(translate('解析链接出错，请重试'), cause);
    }
  }

  async submit(submission: OfflineBtSubmission): Promise<void> {
    const { transferApi } = this.needs;
    try {
      await this.add(() => transferApi.addBtOfflineTask(submission));
    } catch (cause) {
      log.error('[TransferService] addBtOfflineTask failed:', cause);
      throw submitFailure(messageOf(cause) || translate('提交离线任务失败'), cause);
    }
    await this.load().catch((error: unknown) =>
      log.error('[TransferService] submit ok but refresh list failed:', error),
    );
    this.startPolling();
  }

  /** Puts the service's list in place of the one that is shown. */
  async load(): Promise<TransferTaskSnapshot[]> {
    const { transferApi } = this.needs;
    const turn = ++this.turn;
    const { taskList } = await transferApi.fetchOfflineTaskList();
    // What has changed since may be missing in the answer.
    if (turn < this.shownTurn) return this.load();
    this.shownTurn = turn;
    const tasks = taskList.map(offlineTaskToSnapshot);
    this.show(tasks);
    return tasks;
  }

  async remove(taskId: string): Promise<void> {
    const { transferApi } = this.needs;
    try {
      await transferApi.deleteOfflineTask({ taskIds: [taskId] });
    } catch (cause) {
      throw submitFailure(translate('删除离线任务失败'), cause);
    }
    this.shownTurn = ++this.turn;
    this.needs.core.dispatch(transferActions.taskRemoved({ id: taskId, bucket: 'offline' }));
  }

  async retry(task: TransferTaskSnapshot): Promise<void> {
    const { core, transferApi } = this.needs;
    await transferApi.continueOfflineTask({ taskIds: [task.id] });
    this.shownTurn = ++this.turn;
    // A row that has ended takes no report of new work.
    const tasks = core.getTransferStateView().offline;
    core.dispatch(
      transferActions.offlineTasksListed(
        tasks.map(each => (each.id === task.id ? { ...each, ...noFailure, status: 'queued' } : each)),
      ),
    );
  }

  /** Ends by itself as soon as nothing runs. */
  startPolling(): void {
    if (this.timer) return;
    this.timer = setInterval(() => void this.poll(), pollEveryMs);
    void this.poll();
  }

  stopPolling(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /**
   * Answers nothing when only the answer got lost: the list then has a task that it didn't have before. Whoever tried
   * again would have everything twice.
   */
  private async add<Answer>(send: () => Promise<Answer>): Promise<Answer | undefined> {
    const list = () => this.load().catch(() => undefined);
    const before = await list();
    try {
      return await send();
    } catch (error) {
      const known = new Set(before?.map(({ id }) => id));
      const after = before && error instanceof ApiError ? await list() : [];
      if (after?.some(({ id }) => !known.has(id))) return undefined;
      throw error;
    }
  }

  private async poll(): Promise<void> {
    if (this.isPolling) return;
    this.isPolling = true;
    try {
      const tasks = await this.load();
      if (!tasks.some(isAtWork)) this.stopPolling();
    } catch (error) {
      log.error('[TransferService] offline poll failed:', error);
    } finally {
      this.isPolling = false;
    }
  }

  /** The list follows the service whole: what is gone there goes here, and what has failed may run again. */
  private show(tasks: TransferTaskSnapshot[]): void {
    const { core } = this.needs;
    const known = new Map(core.getTransferStateView().offline.map(task => [task.id, task]));
    const isFinished = (task?: TransferTaskSnapshot) => task?.status === 'completed';
    const endOf = (task: TransferTaskSnapshot) => {
      const before = known.get(task.id);
      // Nobody knows when one ended that was finished before it was first listed.
      if (!before) return isFinished(task) ? task.createdAt : undefined;
      return isFinished(before) ? before.completedAt : undefined;
    };
    // In one step: pages would draw the empty list between two.
    core.dispatch(
      transferActions.offlineTasksListed(tasks.map(task => ({ ...task, completedAt: endOf(task) }))),
    );
    for (const task of tasks) {
      if (isFinished(task) && !isFinished(known.get(task.id))) this.announce(task);
    }
  }

  private announce({ id: taskId, name: taskName, targetDirKey: dirKey }: TransferTaskSnapshot): void {
    const { core, onOfflineTaskCompleted } = this.needs;
    if (core.isDisposed || this.announced.has(taskId)) return;
    this.announced.add(taskId);
    try {
      onOfflineTaskCompleted({ taskId, taskName, dirKey });
    } catch (error) {
      log.error('[TransferService] onOfflineTaskCompleted threw:', error);
    }
  }
}

const parseFailure = (message: string, cause?: unknown) =>
  new OfflineError({ code: 'transfer/offline_parse_failed', message, cause });
const submitFailure = (message: string, cause?: unknown) =>
  new OfflineError({ code: 'transfer/offline_submit_failed', message, cause });
