import { TransferErrorCode } from '../../../common/transferErrorCode';
import { getTransferPerfReporter } from '../../telemetry/perfReporter';
import { extractTransferErrorCode } from '../model/errorCodes';
import { joinLocalPath } from '../model/localPaths';
import { checkLocalName } from './checkLocalName';
import type { ScheduledDownload, SchedulerDeps } from './records';
import type { IsCurrent, TaskStates } from './TaskStates';

/** Files without content need no link: they are just written. */
export class EmptyFiles {
  constructor(
    private readonly states: TaskStates,
    private readonly deps: Pick<
      SchedulerDeps,
      'isStillEmpty' | 'onWriteEmptyFile' | 'getResumeLocalFilePath'
    >,
  ) {}

  /** True when the file has got content since it was listed, and needs a link. */
  async run(task: ScheduledDownload, savePath: string, isCurrent: IsCurrent): Promise<boolean> {
    const { states, deps } = this;
    const { taskId, item, overwrite } = task.input;
    const perf = getTransferPerfReporter();
    const startedAt = performance.now();
    states.change(task, 'downloading');
    try {
      checkLocalName(item.name, savePath);
      if (!(await deps.isStillEmpty(item))) return true;
      if (!states.goesOn(task, isCurrent)) return false;
      const target = joinLocalPath(savePath, item.name);
      const known = task.localFilePath ?? deps.getResumeLocalFilePath(taskId);
      const written = await deps.onWriteEmptyFile(target, !known && overwrite, known);
      if (!isCurrent()) return false;
      task.localFilePath = written;
      perf.record('download', 'emptyFile', performance.now() - startedAt);
      states.change(task, 'done');
    } catch (error) {
      if (!isCurrent()) return false;
      perf.count('download', 'emptyFileFail');
      const errorCode = extractTransferErrorCode(error, TransferErrorCode.EMPTY_FILE_WRITE_FAILED);
      states.fail(task, { error, errorCode, failStage: 'empty_file' });
    }
    return false;
  }
}
