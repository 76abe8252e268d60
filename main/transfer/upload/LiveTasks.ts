import { createMainLogger } from '../../log/logger';
import { ProgressThrottle } from '../ProgressThrottle';
import type { StallWatchdog } from '../StallWatchdog';
import type { EngineEventCallback, EngineFrame, TransferEngineEvent } from '../TransferEngineEvent';
import { TaskActivity } from './probeUploads';

const log = createMainLogger('upload-service');
const frameIntervalMs = 250;

export interface LiveTask {
  fileId: string;
  filePath: string;
  callback: EngineEventCallback;
  createdAt: number;
  /** Once it has been started. */
  watchdog?: StallWatchdog;
}

/** The tasks of one kind by their file ids, until each has ended: with one event, or with none when it was stopped. */
export class LiveTasks<Task extends LiveTask> {
  private readonly tasks = new Map<string, Task>();
  private readonly progress = new ProgressThrottle<EngineFrame>(frameIntervalMs, deliver);
  readonly activity = new TaskActivity(() => this.tasks.size);

  add(task: Task): void {
    this.tasks.set(task.fileId, task);
    this.activity.countCreated();
  }

  get(fileId: string): Task | undefined {
    return this.tasks.get(fileId);
  }

  ids(): string[] {
    return [...this.tasks.keys()];
  }

  advance({ fileId, watchdog, callback }: Task, bytes: number, event: TransferEngineEvent): void {
    watchdog?.advance(bytes);
    this.activity.countFrame(fileId);
    this.progress.push(fileId, { callback, event });
  }

  /** Nobody hears of the task any more. Answers it if it was still live. */
  release(fileId: string): Task | undefined {
    const task = this.tasks.get(fileId);
    task?.watchdog?.dispose();
    this.tasks.delete(fileId);
    this.progress.delete(fileId);
    this.activity.end(fileId);
    return task;
  }

  /** Tells how it ended, unless it has been stopped meanwhile. */
  end(fileId: string, event: TransferEngineEvent): void {
    const task = this.release(fileId);
    if (task) deliver([{ callback: task.callback, event }]);
  }

  dispose(): void {
    for (const fileId of this.ids()) this.release(fileId);
    this.progress.dispose();
  }
}

function deliver(frames: EngineFrame[]): void {
  for (const { callback, event } of frames) {
    try {
      callback(event);
    } catch (error) {
      log.warn("[upload] a task's callback failed:", error);
    }
  }
}
