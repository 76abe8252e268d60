import { translate } from '../../foundation/i18n/i18n';
import { Button } from '../../kit';
import type { TransferDirection } from '../model/records';
import type { Transfer } from '../useTransfer';
import type { TransferRowModel, TransferViewModel } from './model/records';
import type { TransferTab } from './model/tabRows';
import { quietly } from './quietly';
import type { RowActions } from './useRowActions';
import type { TransferSelection } from './useTransferSelection';

interface BulkAction {
  label: string;
  disabled?: boolean;
  /** Other actions come before it. */
  isApart?: boolean;
  run: () => void;
}

const BulkActions = ({ actions }: { actions: BulkAction[] }) =>
  actions.map(({ label, disabled, isApart, run }) => (
    <Button
      key={label}
      variant="text"
      className={isApart ? 'transfer-bulk__apart' : undefined}
      disabled={disabled}
      // Under the second click of a double-click lies what the first has brought there.
      onClick={({ detail }) => detail > 1 || run()}
    >
      {label}
    </Button>
  ));

interface SelectionActionsProps {
  tab: TransferTab;
  selection: TransferSelection;
  actions: RowActions;
}

/** What can be done with the selected tasks. */
export function SelectionActions({ tab, selection, actions }: SelectionActionsProps) {
  const { rows, clear } = selection;
  const each = (act: (row: TransferRowModel) => void) => () => rows.forEach(act);
  const start = (row: TransferRowModel) => {
    if (row.raw.kind !== 'normal') return;
    if (row.actionsKind === 'paused') actions.resume(row);
    if (row.actionsKind === 'failed') actions.retry(row);
  };
  const pause = (row: TransferRowModel) => {
    if (row.raw.kind === 'normal' && row.actionsKind === 'running') actions.pause(row);
  };
  const andClear = (run: () => void) => () => {
    run();
    clear();
  };
  const onRunning = [
    { label: translate('开始'), run: each(start) },
    { label: translate('暂停'), run: each(pause) },
    { label: translate('取消'), run: andClear(each(actions.cancel)) },
  ];
  const onCompleted = [{ label: translate('删除记录'), run: andClear(each(actions.remove)) }];
  return (
    <>
      <span className="transfer-bulk__count" role="status">
        {translate('已选 {{count}} 项', { count: rows.length })}
      </span>
      <BulkActions actions={tab === 'completed' ? onCompleted : onRunning} />
    </>
  );
}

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
      run: () => quietly(transfer.startAll.run(direction)),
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
        run: () => quietly(transfer.retryAllFailed.run()),
      },
      { label: translate('清空失败项'), run: () => quietly(transfer.clearAllFailed.run()) },
    );
  }
  return <BulkActions actions={actions} />;
}
