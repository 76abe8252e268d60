import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../../common/transferTask';
import { extOfName } from '../../../foundation/helpers/fileTypes';
import { translate } from '../../../foundation/i18n/i18n';
import { formatTransferSize, formatTransferSpeed } from './formatTransfer';
import type { TransferActionsKind, TransferRowModel } from './records';

const actionsKinds: Record<TransferTaskStatus, TransferActionsKind> = {
  preparing: 'running',
  queued: 'running',
  running: 'running',
  paused: 'paused',
  done: 'done',
  completed: 'done',
  failed: 'failed',
  canceled: 'failed',
};

interface RowOptions {
  isVip?: boolean;
  /** What a folder still takes, as far as its progress tells. */
  dirEtaSec?: number;
}

/** Without a sampled speed the task's own one counts. */
export function toTransferRow(
  task: TransferTaskSnapshot,
  dir: TransferRowModel['dir'],
  sampledSpeed = task.bytesPerSec,
  { isVip = true, dirEtaSec }: RowOptions = {},
): TransferRowModel {
  const { id, name, status, totalBytes, createdAt, isDir } = task;
  return {
    id,
    name,
    dir,
    value: progressOf(task),
    etaSec: isDir && dirEtaSec ? Math.round(dirEtaSec) : secondsLeft(task, sampledSpeed),
    errorTip: task.errorMessage ?? undefined,
    completedAt: status === 'completed' ? (task.completedAt ?? createdAt) : undefined,
    actionsKind: actionsKinds[status],
    fileSize: formatTransferSize(totalBytes),
    fileExt: extOfName(name),
    speedText: transferSpeedText({ ...task, bytesPerSec: sampledSpeed }, isVip),
    isGroup: isDir || undefined,
    raw: task,
  };
}

function progressOf({ status, loadedBytes, totalBytes }: TransferTaskSnapshot): number {
  if (status === 'done' || status === 'completed') return 1;
  return totalBytes > 0 ? Math.min(1, Math.max(0, loadedBytes / totalBytes)) : 0;
}

function secondsLeft({ loadedBytes, totalBytes }: TransferTaskSnapshot, speed = 0): number | undefined {
  return speed > 0 && totalBytes > loadedBytes ? Math.round((totalBytes - loadedBytes) / speed) : undefined;
}

type Moving = Pick<TransferTaskSnapshot, 'status' | 'totalBytes' | 'isDir' | 'bytesPerSec'>;

export function transferSpeedText(task: Moving, isVip: boolean): string {
  const { status, totalBytes, isDir, bytesPerSec: speed = 0 } = task;
  if (status === 'preparing') return translate('任务准备中');
  if (status === 'queued') return translate('等待队列中');
  if (status === 'running') {
    // The whole task takes less than a second: its speed says nothing.
    if (speed > 0 && totalBytes > 0 && totalBytes < speed) return translate('极速传输中');
    if (isDir && !speed) return translate(isVip ? '极速传输中' : '传输中');
  }
  return formatTransferSpeed(speed);
}
