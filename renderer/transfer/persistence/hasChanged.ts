import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { listNames, type TaskLists } from './records';

/** Progress alone is not worth a write; another status, order or target is. */
export function hasChanged(previous: TaskLists, current: TaskLists): boolean {
  return listNames.some(name => {
    const before = previous[name];
    const after = current[name];
    return (
      before !== after &&
      (before.length !== after.length ||
        after.some((task, at) => task !== before[at] && isOther(task, before[at]!)))
    );
  });
}

/** What lies in a folder comes back with it. */
export function hasNewDownload({ downloads: before }: TaskLists, { downloads: after }: TaskLists): boolean {
  const ownRows = (tasks: TransferTaskSnapshot[]) => tasks.filter(({ parentId }) => !parentId).length;
  return after.length > before.length && ownRows(after) > ownRows(before);
}

function isOther(a: TransferTaskSnapshot, b: TransferTaskSnapshot): boolean {
  return a.id !== b.id || a.status !== b.status || targetOf(a) !== targetOf(b);
}

function targetOf(task: TransferTaskSnapshot): string {
  const { direction, kind, downloadTargetAssigned, localFilePath } = task;
  if (direction !== 'download' || kind !== 'normal' || !downloadTargetAssigned || !localFilePath) return '';
  return [localFilePath, task.downloadOverwriteIdentity, task.downloadCheckpointVersion].join(':');
}
