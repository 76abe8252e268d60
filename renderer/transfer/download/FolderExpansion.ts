import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { DirPage } from '../../drive/records';
import { inWords } from '../../foundation/errors';
import { getTransferPerfReporter } from '../../telemetry/perfReporter';
import { extractTransferErrorCode } from '../model/errorCodes';
import { TransferError } from '../model/errors';
import type { PrioritySemaphore } from '../model/PrioritySemaphore';
import type { AddTaskOptions, DownloadTaskInput } from '../model/records';
import { checkLocalName } from './checkLocalName';
import { localFolderPath } from './localFolderPath';
import type { ScheduledDownload, SchedulerDeps } from './records';
import type { IsCurrent, TaskStates } from './TaskStates';

const pageSize = 500;
const mostOverflows = 3;
const mostPagesWithoutNews = 100;
/** In one go; a retry brings the rest. */
const mostChildren = 30_000;

/** Makes a folder on the disk, and a task of everything that lies in it. */
export class FolderExpansion {
  constructor(
    private readonly states: TaskStates,
    private readonly slots: PrioritySemaphore,
    private readonly deps: Pick<SchedulerDeps, 'diskApi' | 'onCreateDir' | 'onDirExpandSettled'>,
    private readonly addTasks: (inputs: DownloadTaskInput[], options: AddTaskOptions) => void,
  ) {}

  async run(task: ScheduledDownload, isCurrent: IsCurrent): Promise<void> {
    const { states, deps } = this;
    const perf = getTransferPerfReporter();
    const startedAt = performance.now();
    states.change(task, 'expanding');
    await this.slots.acquire();
    try {
      if (await this.list(task, isCurrent)) {
        perf.record('download', 'dirExpand', performance.now() - startedAt);
        states.change(task, 'done');
      }
    } catch (error) {
      if (!isCurrent()) return;
      perf.count('download', 'expandFail');
      const errorCode = extractTransferErrorCode(error, TransferErrorCode.EXPAND_FAILED);
      states.fail(task, { error, errorCode, failStage: 'dir_expand' });
    } finally {
      this.slots.release();
      if (isCurrent() && (task.status === 'done' || task.status === 'failed')) {
        deps.onDirExpandSettled(task.input.taskId);
      }
    }
  }

  /** True when the folder has come to its end. */
  private async list(task: ScheduledDownload, isCurrent: IsCurrent): Promise<boolean> {
    const { states } = this;
    const { item, savePath } = task.input;
    if (!isCurrent()) return false;
    checkLocalName(item.name, savePath);
    const folder = savePath && localFolderPath(savePath, item.name);
    if (folder) await this.deps.onCreateDir(folder);

    const { listed } = task;
    const places = new Set<string>();
    let overflows = 0;
    let pagesWithoutNews = 0;
    let found = 0;
    while (states.goesOn(task, isCurrent)) {
      const page = await this.readPage(task);
      if (!isCurrent()) return false;
      if (page.overflow) {
        if (overflows === mostOverflows) throw unlisted('folder/keeps-changing', { overflows });
        overflows++;
        pagesWithoutNews = 0;
        listed.version = '';
        places.clear();
        continue;
      }
      const news = page.items.filter(({ key }) => !listed.keys.has(key) && listed.keys.add(key));
      if (news.length) {
        pagesWithoutNews = 0;
        found += news.length;
        this.addChildren(task, news, folder);
      } else if (page.hasMore) {
        // Behind its end, the list has begun anew.
        if (page.isEndUntold && places.has(page.nextVersion)) return true;
        if (page.nextVersion === listed.version) throw unlisted('folder/same-page');
        if (++pagesWithoutNews > mostPagesWithoutNews)
          throw unlisted('folder/no-news', { pages: mostPagesWithoutNews });
      }
      listed.version = page.nextVersion;
      places.add(listed.version);
      if (!page.hasMore) return true;
      if (found >= mostChildren) throw unlisted('folder/partly-listed', { found });
    }
    return false;
  }

  private async readPage({ input, listed }: ScheduledDownload): Promise<DirPage> {
    const startedAt = performance.now();
    const { item, source } = input;
    const page = await this.deps.diskApi.listDir({
      dirKey: item.key,
      localVersion: listed.version,
      count: pageSize,
      source,
      dirName: item.name,
    });
    getTransferPerfReporter().record('download', 'expandPage', performance.now() - startedAt);
    return page;
  }

  /** Folders first: while the files come down, their listings are read. */
  private addChildren(
    { input, continueWhilePaused }: ScheduledDownload,
    items: DirPage['items'],
    savePath?: string,
  ): void {
    const { taskId, source, overwrite } = input;
    const createdAt = Date.now();
    const ordered = [...items.filter(item => item.isDir), ...items.filter(item => !item.isDir)];
    this.addTasks(
      ordered.map(item => ({
        taskId: `${taskId}-${item.key}`,
        item,
        source,
        savePath,
        overwrite,
        parentTaskId: taskId,
        createdAt,
      })),
      { continueWhilePaused, replayChildren: true },
    );
  }
}

const unlisted = (...reason: Parameters<typeof inWords>) =>
  new TransferError({ code: 'transfer/dir_unlisted', ...inWords(...reason) });
