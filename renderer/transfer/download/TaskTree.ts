import { bytesOf } from '../../../common/diskItem';
import type { ScheduledDownload } from './records';
import { childClassOf } from './snapshots';

/** All tasks in their order, and what folders add up from all that lies below them. */
export class TaskTree {
  /** So many are neither at their end nor paused. */
  activeCount = 0;
  private readonly tasks = new Map<string, ScheduledDownload>();
  /** The ids of what lies in each folder, which may itself come later. */
  private readonly children = new Map<string, Set<string>>();

  get(taskId: string): ScheduledDownload | undefined {
    return this.tasks.get(taskId);
  }

  all(): Iterable<ScheduledDownload> {
    return this.tasks.values();
  }

  add(task: ScheduledDownload): void {
    const { taskId, parentTaskId, item } = task.input;
    this.tasks.set(taskId, task);
    if (parentTaskId !== undefined) {
      const siblings = this.children.get(parentTaskId);
      if (siblings) siblings.add(taskId);
      else this.children.set(parentTaskId, new Set([taskId]));
    }
    const folders = [...this.above(task)];
    for (const folder of folders) folder.below.totalBytes += bytesOf(task.input.item);
    if (!item.isDir) return;
    for (const child of this.below(taskId)) {
      for (const { below } of [task, ...folders]) {
        below.totalBytes += bytesOf(child.input.item);
        below.loadedBytes += child.loadedBytes;
        if (child.countedAs) below.counts[child.countedAs] = (below.counts[child.countedAs] ?? 0) + 1;
      }
    }
  }

  /** A task without a parent, or one whose folder goes, too. */
  remove({ input }: ScheduledDownload): void {
    this.tasks.delete(input.taskId);
    this.children.delete(input.taskId);
  }

  clear(): void {
    this.tasks.clear();
    this.children.clear();
  }

  /** The folders that it lies in, the nearest first. */
  *above({ input }: ScheduledDownload): Generator<ScheduledDownload> {
    for (let id = input.parentTaskId; id !== undefined; ) {
      const folder = this.tasks.get(id);
      if (!folder) return;
      yield folder;
      id = folder.input.parentTaskId;
    }
  }

  /** All that lies in the folder, each folder before what is in it. */
  *below(taskId: string): Generator<ScheduledDownload> {
    for (const id of this.children.get(taskId) ?? []) {
      const task = this.tasks.get(id);
      if (task) yield task;
      yield* this.below(id);
    }
  }

  /** True when its folders count it as something else now. */
  recount(task: ScheduledDownload): boolean {
    const before = task.countedAs;
    const now = childClassOf(task);
    if (now === before) return false;
    task.countedAs = now;
    for (const { below } of this.above(task)) {
      if (before) below.counts[before] = Math.max(0, (below.counts[before] ?? 0) - 1);
      below.counts[now] = (below.counts[now] ?? 0) + 1;
    }
    return true;
  }

  /** True when the task has moved. */
  setLoaded(task: ScheduledDownload, loadedBytes: number): boolean {
    const more = loadedBytes - task.loadedBytes;
    if (!more) return false;
    task.loadedBytes = loadedBytes;
    for (const { below } of this.above(task)) below.loadedBytes += more;
    return true;
  }
}
