import type { TransferTaskSnapshot } from '../../common/transferTask';
import type { TransferCore } from './service/TransferCore';

interface HostTask {
  readonly isOver: boolean;
  /** Only the first end counts. */
  end(then: () => void): void;
}

/** Hears what the host does under a task's id, until its end or until the page lets go of the task. */
export function followHostTask(
  core: TransferCore,
  taskId: string,
  take: (frame: TransferTaskSnapshot) => void,
  onReleased: () => void,
): HostTask {
  let isOver = false;
  const end = (then: () => void) => {
    if (isOver) return;
    isOver = true;
    core.handles.delete(taskId);
    core.progressHandlers.delete(taskId);
    then();
  };
  core.progressHandlers.set(taskId, take);
  core.handles.set(taskId, { dispose: () => end(onReleased) });
  return {
    end,
    get isOver() {
      return isOver;
    },
  };
}
