import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { failedBy, noFailure } from '../model/failures';
import type { OfflineTaskRecord } from './offlineRecords';

/** The service's task as a row of the transfer list. */
export function offlineTaskToSnapshot(task: OfflineTaskRecord): TransferTaskSnapshot {
  const status = statusOf(task);
  return {
    id: task.taskId,
    kind: 'offline_bt',
    direction: 'download',
    name: task.taskName,
    totalBytes: Math.max(0, task.taskSize),
    loadedBytes: task.currentSize,
    status,
    ...(status === 'failed' ? whyFailed(task) : noFailure),
    createdAt: task.createTime ? task.createTime * 1000 : Date.now(),
    targetPath: offlineDisplayPath(task.dirPath),
    targetDirKey: task.pdirKey,
  };
}

const whyFailed = ({ retcode: errorCode, retmsg: errorMessage }: OfflineTaskRecord) =>
  errorMessage ? { errorCode, errorMessage } : { errorCode, ...failedBy('offline/failed') };

function statusOf({ retcode, taskStatus, currentSize }: OfflineTaskRecord): TransferTaskStatus {
  if (retcode !== 0) return 'failed';
  if (taskStatus === 1) return 'completed';
  return currentSize > 0 ? 'running' : 'queued';
}

function offlineDisplayPath(path = ''): string | undefined {
  const trimmed = path.trim();
  if (!trimmed || /^Harbel($|[/\\])/.test(trimmed)) return trimmed || undefined;
  return translate('Harbel/{{replaceValue}}', { replaceValue: trimmed.replace(/^[/\\]+/, '') });
}
