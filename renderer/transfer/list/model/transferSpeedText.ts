import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { translate } from '../../../foundation/i18n/i18n';
import { formatTransferSpeed } from './formatTransfer';

type Moving = Pick<TransferTaskSnapshot, 'status' | 'totalBytes' | 'isDir' | 'bytesPerSec'>;

export function transferSpeedText(task: Moving, isVip = true): string {
  const { status, totalBytes, isDir, bytesPerSec: speed = 0 } = task;
  if (status === 'preparing') return translate('任务准备中');
  if (status === 'queued') return translate('等待队列中');
  if (status === 'running') {
    // Such a task takes less than a second: its speed says nothing.
    if (totalBytes > 0 && totalBytes < speed) return translate('极速传输中');
    if (!speed) return translate(isDir && isVip ? '极速传输中' : '传输中');
  }
  return formatTransferSpeed(speed);
}
