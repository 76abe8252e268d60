import { joinLocalPath } from '../model/localPaths';
import { PrioritySemaphore } from '../model/PrioritySemaphore';
import type { ScheduledDownload, SchedulerDeps } from './records';
import type { IsCurrent, TaskStates } from './TaskStates';

const readAtOnce = 4;

/** A folder that comes down to where it is already brings only what is missing or different there. */
export class PresentFiles {
  private readonly sizes = new Map<string, number>();
  private readonly slots = new PrioritySemaphore(readAtOnce);

  constructor(
    private readonly states: TaskStates,
    private readonly deps: Pick<SchedulerDeps, 'onReadDir' | 'onCalcSha1' | 'getResumeLocalFilePath'>,
  ) {}

  /** Before the folder's files are asked for. */
  async note(folder: string): Promise<void> {
    // Where the folder can't be read, its files get names beside those that are there.
    const entries = await this.deps.onReadDir(folder).catch(() => []);
    for (const { name, size, isDirectory } of entries)
      if (!isDirectory) this.sizes.set(joinLocalPath(folder, name), size);
  }

  /** A file of the wanted name and size is there. */
  mayHave({ input, localFilePath }: ScheduledDownload): boolean {
    const { taskId, item, savePath, overwrite, parentTaskId } = input;
    if (!savePath || !parentTaskId) return false;
    const file = joinLocalPath(savePath, item.name);
    const isAlike = this.sizes.get(file) === item.size;
    // The host itself looks at what an earlier run of the task has left.
    const isKnown = localFilePath ?? this.deps.getResumeLocalFilePath(taskId);
    return isAlike && !overwrite && !isKnown;
  }

  /** True when it has the wanted content, too. */
  async run(task: ScheduledDownload, isCurrent: IsCurrent): Promise<boolean> {
    const { states, deps, slots } = this;
    const { item, savePath = '' } = task.input;
    const wanted = task.link?.input.downloadInfo.fileSha1?.toLowerCase();
    const file = joinLocalPath(savePath, item.name);
    await slots.acquire();
    try {
      if (!states.goesOn(task, isCurrent)) return false;
      const sha = await deps.onCalcSha1(file).catch(() => undefined);
      if (!sha || sha !== wanted || !states.goesOn(task, isCurrent)) return false;
      states.setLoaded(task, item.size);
      states.change(task, 'done');
      return true;
    } finally {
      slots.release();
    }
  }
}
