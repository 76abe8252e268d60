import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import type { TransferState } from '../transferSlice';
import { isOutdated } from '../upload/Replacements';
import { listNames } from './records';

/** Progress alone is not worth a write; another status, name, order or target is, and what was taken without a task. */
export function hasChanged(previous: TransferState, current: TransferState): boolean {
  return (
    previous.pendingUploadCount !== current.pendingUploadCount ||
    listNames.some(name => {
      const before = previous[name];
      const after = current[name];
      return (
        before !== after &&
        (before.length !== after.length ||
          after.some((task, at) => task !== before[at] && isOther(task, before[at]!)))
      );
    })
  );
}

/**
 * Whether a kill would cost more than progress, so that the change is worth a write at once: files were dropped, a download
 * has begun (what lies in its folder comes back with that), a newer upload has overtaken another, or the last one has come.
 */
export function hasNew(previous: TransferState, current: TransferState): boolean {
  const outdated = ({ uploads }: TransferState) => uploads.filter(isOutdated).length;
  const areMore = (name: 'uploads' | 'downloads') => current[name].length > previous[name].length;
  // Unfinished uploads stand at the end of the list, which may be long.
  const isBusy = ({ uploads }: TransferState) =>
    uploads.findLast(({ status }) => !isTerminalTransferStatus(status)) !== undefined;
  const ownRows = ({ downloads }: TransferState) => downloads.filter(({ parentId }) => !parentId).length;
  const isAnyOutdated = () =>
    current.uploads.some((task, at) => task !== previous.uploads[at] && isOutdated(task));
  return (
    (current.pendingUploadCount > previous.pendingUploadCount && !areMore('uploads')) ||
    (areMore('downloads') && ownRows(current) > ownRows(previous)) ||
    (isAnyOutdated() && outdated(current) > outdated(previous)) ||
    (!isBusy(current) && isBusy(previous))
  );
}

function isOther(a: TransferTaskSnapshot, b: TransferTaskSnapshot): boolean {
  return a.id !== b.id || a.status !== b.status || a.name !== b.name || targetOf(a) !== targetOf(b);
}

function targetOf(task: TransferTaskSnapshot): string {
  const { direction, kind, downloadTargetAssigned, localFilePath } = task;
  if (direction !== 'download' || kind !== 'normal' || !downloadTargetAssigned || !localFilePath) return '';
  return [localFilePath, task.downloadOverwriteIdentity, task.downloadCheckpointVersion].join(':');
}
