import { translate } from '../../../foundation/i18n/i18n';
import { formatTransferSpeed } from './formatTransfer';
import type { TransferActionsKind } from './records';

interface Moving {
  speed: number;
  files: Record<TransferActionsKind, number>;
  isVip: boolean;
}

/** How all uploads or all downloads fare, as a headline and the line below it. */
export function overviewOf({ speed, files, isVip }: Moving): { label: string; desc: string } {
  const { running: active, paused, failed } = files;
  const label = () => {
    if (speed) return formatTransferSpeed(speed);
    if (active) return translate(isVip ? '极速传输中' : '传输中');
    if (paused) return translate('{{paused}}项任务已暂停', { paused });
    if (failed) return translate('{{failed}}项任务失败', { failed });
    return translate('暂无任务');
  };
  const descText = isVip ? '{{active}}项任务极速传输中' : '{{active}}项任务传输中';
  return { label: label(), desc: active ? translate(descText, { active }) : '' };
}
