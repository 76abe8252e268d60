import { HostLine } from '../HostLine';
import type { HashThreads } from '../hash/HashThreads';
import type { UploadCallbacks, UploadEngine, UploadEngineConfig, UploadTaskParams } from '../types';
import { SendRate } from './SendRate';
import { ShaRuns } from './ShaRuns';
import { UploadConnections } from './UploadConnections';
import { beatMs, UploadPulse } from './UploadPulse';
import { UploadTask } from './UploadTask';

interface Running {
  task: UploadTask;
  pulse: UploadPulse;
}

/** Brings files to the upload servers. The blocks of all files share the turns, and the files take them in order. */
export class Uploads implements UploadEngine {
  private readonly line = new HostLine(error => console.error('[upload] the host failed:', error));
  private readonly limited = new SendRate();
  private readonly unlimited = new SendRate();
  private readonly created = new Map<number, UploadTaskParams>();
  /** Whose turn it is comes first. */
  private readonly running = new Map<number, Running>();
  private host!: UploadCallbacks;
  private shaRuns!: ShaRuns;
  private connections!: UploadConnections;
  private mostTurns = 1;
  private turns = 0;
  private lastId = 0;
  private beats?: NodeJS.Timeout;

  constructor(private readonly threads: HashThreads) {}

  init({ maxThreadCount, allowInsecureTls }: UploadEngineConfig, callbacks: UploadCallbacks): void {
    this.host = callbacks;
    this.shaRuns = new ShaRuns(this.threads, callbacks, this.line);
    this.connections = new UploadConnections({ rejectUnauthorized: !allowInsecureTls });
    this.mostTurns = maxThreadCount;
  }

  setTestUploadEnv(): void {}
  setNetType(): void {}
  vipSpeedup(): void {}

  setMaxThreadCount(count: number): void {
    this.mostTurns = count;
    this.deal();
  }

  setSpeedLimit(bytesPerSecond: number): void {
    this.limited.set(bytesPerSecond);
  }

  createUploadTask(params: UploadTaskParams): number {
    this.created.set(++this.lastId, params);
    return this.lastId;
  }

  startTask(taskId: number): void {
    const params = this.created.get(taskId);
    if (!params) throw new Error('No such upload');
    this.created.delete(taskId);
    const task = new UploadTask(params, {
      connections: this.connections,
      threads: this.threads,
      rate: params.bypassSpeedLimit ? this.unlimited : this.limited,
      onReady: () => this.deal(),
      onFinish: (errCode, errMsg, isRefusal) => {
        if (errCode === 0) pulse.tell();
        this.tell(taskId, () => {
          this.remove(taskId);
          this.host.onFinish({ taskId, errCode, errMsg, isRefusal });
        });
      },
    });
    const pulse = new UploadPulse(task, progress =>
      this.tell(taskId, () => this.host.onProgress({ taskId, ...progress })),
    );
    this.running.set(taskId, { task, pulse });
    this.beats ??= setInterval(() => this.beat(), beatMs).unref();
    this.deal();
  }

  stopTask(taskId: number): void {
    this.created.delete(taskId);
    this.running.get(taskId)?.task.stop();
    this.remove(taskId);
  }

  isCommitting(taskId: number): boolean {
    return this.running.get(taskId)?.task.isCommitting ?? false;
  }

  hasRecentUploadActivity(taskId: number): boolean {
    return this.running.get(taskId)?.pulse.isActive ?? false;
  }

  startCalcSha(fileId: string, blockSize: number, path: string): void {
    this.shaRuns.start(fileId, blockSize, path);
  }

  stopCalcSha(fileId: string): void {
    this.shaRuns.stop(fileId);
  }

  setHttpProxy(url: string, port: number, user: string, password: string): void {
    this.connections.setProxy(url, port, user, password);
  }

  fini(): void {
    for (const taskId of [...this.running.keys()]) this.stopTask(taskId);
    this.shaRuns.end();
    this.connections.end();
  }

  /** Unless the host stops the task first. */
  private tell(taskId: number, message: () => void): void {
    this.line.tell(() => {
      if (this.running.has(taskId)) message();
    });
  }

  private remove(taskId: number): void {
    this.running.delete(taskId);
    if (this.running.size) return;
    clearInterval(this.beats);
    this.beats = undefined;
  }

  private beat(): void {
    for (const { pulse } of [...this.running.values()]) pulse.beat();
  }

  /** Gives out the free turns, and one more to what goes first. Whoever gets one waits behind all others for the next. */
  private deal(): void {
    while (this.turns <= this.mostTurns) {
      const isFree = this.turns < this.mostTurns;
      const next = [...this.running].find(([, { task }]) => task.wantsTurn && (isFree || task.goesFirst));
      if (!next) return;
      const [taskId, running] = next;
      this.running.delete(taskId);
      this.running.set(taskId, running);
      this.turns++;
      void running.task.takeTurn().finally(() => {
        this.turns--;
        this.deal();
      });
    }
  }
}
