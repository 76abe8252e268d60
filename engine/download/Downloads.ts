/*
 * Keeps the tasks by their number and connects them with the host: its answers go in through the
 * session callbacks, and progress and results go out through one `HostLine`. `init` has to come
 * first, since creating tasks and passing on answers need the host. A created task does nothing
 * until it is started. All tasks share the disk helpers and the limit of connections, while each
 * priority has its own slots. A timer runs while there are tasks, to report progress and look for
 * trouble.
 */
import { lstat, rm } from 'node:fs/promises';
import { HostLine } from '../HostLine';
import type { HashThreads } from '../hash/HashThreads';
import type {
  DownloadCallbacks,
  DownloadEngine,
  DownloadEngineConfig,
  DownloadTaskActivity,
  DownloadTaskParams,
  SessionHooks,
  TargetCapture,
} from '../types';
import { Backlog } from './Backlog';
import { DownloadTask, type Pool } from './DownloadTask';
import { EarlySync } from './EarlySync';
import { openOutput } from './openOutput';
import { PartFiles } from './PartFiles';
import { Placer } from './Placer';
import { recoveryFolder } from './placing';
import { SessionRequests } from './SessionRequests';
import { TaskSlots } from './TaskSlots';

const usualTasksAtOnce = 6;
const beatMs = 100;
/**
 * Ten beats of 100 ms: a check about once a second.
 */
const beatsBetweenChecks = 10;

/** Brings files to the disk. Whoever hosts it sends its requests. */
export class Downloads implements DownloadEngine {
  private host?: { callbacks: DownloadCallbacks; line: HostLine; requests: SessionRequests };
  private readonly disk;
  private readonly slots = { 1: new TaskSlots(usualTasksAtOnce), 2: new TaskSlots(usualTasksAtOnce) };
  /**
   * Applies to each task, not to their sum: a task takes the smaller of this and its own channel
   * count, but at least one.
   */
  private readonly pool: Pool = { mostConnections: Number.POSITIVE_INFINITY };
  private readonly tasks = new Map<number, DownloadTask>();
  private lastTaskId = 0;
  private beat?: NodeJS.Timeout;
  private beats = 0;

  constructor(threads: HashThreads) {
    this.disk = {
      backlog: new Backlog(),
      parts: new PartFiles(),
      placer: new Placer(),
      threads,
      earlySync: new EarlySync(),
    };
  }

  async init(config: DownloadEngineConfig, callbacks: DownloadCallbacks, hooks: SessionHooks): Promise<void> {
    const line = new HostLine(error =>
      callbacks.onTraceLog({ target: 'host', message: `has thrown ${(error as Error)?.name}`, level: 1 }),
    );
    this.host = { callbacks, line, requests: new SessionRequests(hooks, line) };
    const counts = config.priority2ChannelCount;
    if (counts) for (const priority of [1, 2] as const) this.setChannelCount(priority, counts[priority]);
  }

  setNetType(): void {}

  setProxy(): void {}

  async speedUp(): Promise<void> {
    this.setMostConnections(Number.POSITIVE_INFINITY);
  }

  async speedDown(): Promise<void> {
    this.setMostConnections(2);
  }

  setChannelCount(priority: 1 | 2, count: number): void {
    this.slots[priority].resize(count);
  }

  createDownloadTask(params: DownloadTaskParams): Promise<number> {
    return this.create(params);
  }

  createGuardedDownloadTask(params: DownloadTaskParams, capture: TargetCapture): Promise<number> {
    return this.create(params, capture);
  }

  /**
   * Describes a link itself, not what it points to, and fails if nothing is there. The exact
   * integers keep the times to the nanosecond, so a later change can be told.
   */
  async captureDownloadTarget(path: string): Promise<TargetCapture> {
    return { path, version: await lstat(path, { bigint: true }) };
  }

  async removeDownloadRecovery(recoveryPath: string): Promise<void> {
    await rm(recoveryFolder(recoveryPath), { recursive: true, force: true });
  }

  async startTask(taskId: number): Promise<void> {
    const task = this.tasks.get(taskId);
    if (!task) throw new Error('No such task');
    // One timer for all tasks, begun with the first start. It doesn't keep the process alive.
    this.beat ??= setInterval(() => this.onBeat(), beatMs).unref();
    await task.start();
  }

  async stopTask(taskId: number): Promise<void> {
    const task = this.tasks.get(taskId);
    // Taken out before the stop, so that a result that comes meanwhile finds no task and isn't
    // told. An unknown number does nothing.
    this.tasks.delete(taskId);
    await task?.stop();
  }

  getDownloadTaskActivity(taskId: number): DownloadTaskActivity | undefined {
    return this.tasks.get(taskId)?.activity;
  }

  sessionDataCb(requestId: number, bytes: Uint8Array): void | Promise<void> {
    return this.host!.requests.onData(requestId, bytes);
  }

  sessionProgressCb(): void {}

  sessionResultCb(requestId: number, code: number, message: string): void {
    this.host!.requests.onResult(requestId, code, message);
  }

  sessionSetReadPause(requestId: number, milliseconds: number): void {
    this.host!.requests.onReadPause(requestId, milliseconds);
  }

  /**
   * The placer ends last, because a task that is closed while placing may still need it to take
   * its file back. One task that fails to close doesn't keep the others from it.
   */
  async fini(): Promise<void> {
    clearInterval(this.beat);
    await Promise.allSettled([...this.tasks.keys()].map(taskId => this.stopTask(taskId)));
    this.disk.placer.end();
  }

  forceQuit(): void {
    this.disk.placer.end();
  }

  private async create(params: DownloadTaskParams, original?: TargetCapture): Promise<number> {
    const { callbacks, line, requests } = this.host!;
    const taskId = ++this.lastTaskId;
    const task = new DownloadTask({
      params,
      requests,
      slots: this.slots[params.highPriority ? 1 : 2],
      pool: this.pool,
      backlog: this.disk.backlog,
      // Called by the task at its start, so creating one touches no file.
      openOutput: onError => openOutput(this.disk, params, original, onError),
      onNote: message =>
        line.tell(() => callbacks.onTraceLog({ target: `download ${taskId}`, message, level: 3 })),
      onFinish: (errCode, errMsg, placed) =>
        line.tell(() => {
          const { recoveryPath, content } = placed ?? {};
          // Only the first result finds the task, so the host hears of each at most once, and not
          // after `stopTask`.
          if (this.tasks.delete(taskId))
            callbacks.onFinish({ taskId, errCode, errMsg, recoveryPath, content });
        }),
    });
    this.tasks.set(taskId, task);
    return taskId;
  }

  private setMostConnections(count: number): void {
    this.pool.mostConnections = count;
    // Running transfers have to be told, as they would otherwise not learn of the new limit now.
    for (const task of this.tasks.values()) task.adjustConnections();
  }

  private onBeat(): void {
    const { callbacks, line, requests } = this.host!;
    // Without tasks the timer ends itself; clearing the field lets the next start begin a new one.
    if (!this.tasks.size) {
      clearInterval(this.beat);
      this.beat = undefined;
    }
    const isTimeToCheck = ++this.beats % beatsBetweenChecks === 0;
    if (isTimeToCheck) requests.endSilent();
    for (const [taskId, task] of this.tasks) {
      if (isTimeToCheck) void task.checkFile();
      // On nine of ten beats only new bytes are reported. On the tenth the speed is told in any
      // case, so that the host sees it fall when nothing arrives.
      const progress = task.takeProgress(isTimeToCheck);
      if (progress) line.tell(() => callbacks.onProgress({ taskId, ...progress }));
    }
  }
}
