import { bytesOf } from '../../../common/diskItem';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { collectFailureDiag } from '../model/failureDiag';
import { failedBy, failedLocally, noFailure, type Told } from '../model/failures';
import { joinLocalPath, localBaseName } from '../model/localPaths';
import { localFolderPath } from './localFolderPath';
import type { ChildClass, ScheduledDownload, ScheduledDownloadStatus } from './records';

const shownAs: Record<ScheduledDownloadStatus, TransferTaskStatus> = {
  waiting: 'queued',
  expanding: 'preparing',
  prefetching: 'preparing',
  ready: 'queued',
  submitted: 'queued',
  downloading: 'running',
  paused: 'paused',
  done: 'completed',
  failed: 'failed',
};

export function childClassOf({ status, input }: ScheduledDownload): ChildClass {
  if (status === 'downloading') return 'running';
  if (status === 'paused' || status === 'failed' || status === 'done') return status;
  return input.item.isDir ? 'expanding' : 'pending';
}

/** In their order: the first that any descendant is in. */
const folderStatuses: [ChildClass, TransferTaskStatus][] = [
  ['paused', 'paused'],
  ['pending', 'queued'],
  ['expanding', 'preparing'],
  ['failed', 'failed'],
];

export function folderStatusOf({ status, below }: ScheduledDownload): TransferTaskStatus {
  if (status === 'paused' || status === 'failed') return status;
  if (below.counts.running) return 'running';
  if (status !== 'done') return 'preparing';
  return folderStatuses.find(([each]) => below.counts[each])?.[1] ?? 'completed';
}

/** That of all that has failed, if it is one. */
function commonReason(tasks: Iterable<ScheduledDownload>): Told | undefined {
  let common: Told | undefined;
  for (const { status, error } of tasks) {
    if (status !== 'failed') continue;
    const reason = toldOf(error);
    if (common && reason.errorMessage !== common.errorMessage) return undefined;
    common = reason;
  }
  return common;
}

function tellFailures(failed: number, below: Iterable<ScheduledDownload>): Told {
  const { failure, errorMessage } = commonReason(below) ?? noFailure;
  const reason = failure ?? errorMessage;
  return reason
    ? failedBy('folder/some-failed-alike', { failed, reason })
    : failedBy('folder/some-failed', { failed });
}

const toldOf = (error: unknown): Told =>
  error === undefined ? noFailure : failedLocally(error, 'download/failed');

/** All that lies below a folder is looked at only when it is needed. */
export function snapshotOf(
  task: ScheduledDownload,
  below: Iterable<ScheduledDownload>,
): TransferTaskSnapshot {
  const { input, error, errorCode, localFilePath } = task;
  const { taskId, item, savePath, parentTaskId } = input;
  const pathIn = item.isDir ? localFolderPath : joinLocalPath;
  const shared = {
    id: taskId,
    kind: 'normal',
    direction: 'download',
    ...toldOf(error),
    errorCode,
    parentId: parentTaskId,
    localFilePath: localFilePath ?? (savePath ? pathIn(savePath, item.name) : undefined),
  } as const;
  if (item.isDir) {
    const { totalBytes, loadedBytes, counts } = task.below;
    const status = folderStatusOf(task);
    const failedBelow = status === 'failed' && counts.failed;
    return {
      ...shared,
      ...(failedBelow && shared.errorMessage === null && tellFailures(failedBelow, below)),
      name: item.name,
      totalBytes,
      loadedBytes,
      status,
      createdAt: input.createdAt,
      isDir: true,
    };
  }
  const status = shownAs[task.status];
  return {
    ...shared,
    name: localFilePath ? localBaseName(localFilePath) : item.name,
    totalBytes: bytesOf(item),
    loadedBytes: status === 'completed' ? bytesOf(item) : task.loadedBytes,
    status,
    failureDiag: status === 'failed' && error !== undefined ? collectFailureDiag(error) : undefined,
    createdAt: Date.now(),
    ...(localFilePath && { downloadTargetAssigned: true }),
  };
}
