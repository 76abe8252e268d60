import { memo } from 'react';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { FileTypeIcon } from '../../fileList/controls/FileTypeIcon';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { fileKindOfItem } from '../../fileList/kinds/fileKinds';
import { translate, translateRuntimeText } from '../../foundation/i18n/i18n';
import type { UiText } from '../../foundation/i18n/uiTexts';
import { EllipsisText, ProgressBar } from '../../kit';

const stateTexts = {
  queued: '等待队列中',
  preparing: '任务准备中',
  running: '传输中',
  paused: '已暂停',
  done: '已完成',
  completed: '已完成',
  failed: '失败',
  canceled: '已取消',
} as const satisfies Record<TransferTaskStatus, UiText>;

export const TransferRow = memo(function TransferRow({ task }: { task: TransferTaskSnapshot }) {
  const { name, status, isDir = false, errorMessage, loadedBytes, totalBytes } = task;
  const state = translate(stateTexts[status]);
  return (
    <div {...gridRoles.row} className="transfer-row">
      <span {...gridRoles.cell} className="transfer-row__name">
        <FileTypeIcon type={fileKindOfItem({ name, isDir })} size={36} />
        <EllipsisText text={name} />
      </span>
      <span {...gridRoles.cell} className="transfer-row__state">
        {state}
        {status === 'running' && totalBytes > 0 && (
          <ProgressBar label={state} value={loadedBytes / totalBytes} />
        )}
        {errorMessage && (
          <EllipsisText className="transfer-row__reason" text={translateRuntimeText(errorMessage)} />
        )}
      </span>
    </div>
  );
});
