import { translate } from '../../foundation/i18n/i18n';
import type { TransferDirection } from '../model/records';
import type { Transfer } from '../useTransfer';
import { type BulkAction, BulkActions } from './BulkActions';
import type { TransferViewModel } from './model/records';
import type { TransferTab } from './model/tabRows';
import { quietly } from './quietly';
import { tellOfChoices } from './tellOfChoices';

interface TabActionsProps {
  tab: TransferTab;
  model: TransferViewModel;
  /** Of either direction, folders among them. */
  hasFailed: boolean;
  transfer: Transfer;
}

/** What can be done with all tasks of a tab. */
export function TabActions({ tab, model, hasFailed, transfer }: TabActionsProps) {
  if (tab === 'completed') {
    const clearAll = {
      label: translate('清空全部记录'),
      disabled: !model.hasCompletedTasks,
      run: () => quietly(transfer.clearAllCompleted.run()),
    };
    return <BulkActions actions={[clearAll]} />;
  }
  const direction: TransferDirection = tab;
  const { canStart, canPause, canCancel } = model.tabActions[tab];
  const cancelAll = () => {
    quietly(transfer.cancelAll.run(direction));
    if (direction === 'upload') return;
    for (const { id, raw } of model.uploading) {
      const isMoving = raw.status === 'running' || raw.status === 'queued' || raw.status === 'paused';
      if (raw.kind !== 'normal' && isMoving) quietly(transfer.removeOfflineTask.run(id));
    }
  };
  const actions: BulkAction[] = [
    {
      label: translate('全部开始'),
      disabled: !canStart,
      run() {
        quietly(transfer.startAll.run(direction));
        if (direction === 'upload') tellOfChoices(model.uploading);
      },
    },
    {
      label: translate('全部暂停'),
      disabled: !canPause,
      run: () => quietly(transfer.pauseAll.run(direction)),
    },
    {
      label: translate('全部取消'),
      disabled: !canCancel,
      run: cancelAll,
    },
  ];
  if (hasFailed) {
    actions.push(
      {
        label: translate('重试失败项'),
        isApart: true,
        run() {
          quietly(transfer.retryAllFailed.run());
          tellOfChoices(model.uploading);
        },
      },
      { label: translate('清空失败项'), run: () => quietly(transfer.clearAllFailed.run()) },
    );
  }
  return <BulkActions actions={actions} />;
}
