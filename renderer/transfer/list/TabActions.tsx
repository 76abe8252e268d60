import { translate } from '../../foundation/i18n/i18n';
import { KitMessage } from '../../kit/message/KitMessage';
import type { TransferDirection } from '../model/records';
import { isNewChoice } from '../upload/Replacements';
import type { Transfer } from '../useTransfer';
import { type BulkAction, BulkActions } from './BulkActions';
import type { TransferViewModel } from './model/records';
import type { TransferTab } from './model/tabRows';
import { quietly } from './quietly';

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
  // Their rows say what another try would do.
  const choices = model.uploading.filter(({ raw }) => isNewChoice(raw)).length;
  const tellOfChoices = () => {
    if (choices)
      KitMessage.info(translate('{{count}} 项要替换的文件已有变化，请在列表中逐项重试', { count: choices }));
  };
  const actions: BulkAction[] = [
    {
      label: translate('全部开始'),
      disabled: !canStart,
      run() {
        quietly(transfer.startAll.run(direction));
        if (direction === 'upload') tellOfChoices();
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
          tellOfChoices();
        },
      },
      { label: translate('清空失败项'), run: () => quietly(transfer.clearAllFailed.run()) },
    );
  }
  return <BulkActions actions={actions} />;
}
