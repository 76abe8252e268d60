import { useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { isNewChoice } from '../upload/Replacements';
import { BulkActions } from './BulkActions';
import type { TransferRowModel } from './model/records';
import type { TransferTab } from './model/tabRows';
import { tellOfChoices } from './tellOfChoices';
import type { RowActions } from './useRowActions';
import type { TransferSelection } from './useTransferSelection';

/** In milliseconds: then the page may draw. */
const longestWork = 40;

interface SelectionActionsProps {
  tab: TransferTab;
  selection: TransferSelection;
  actions: RowActions;
}

/** What can be done with the selected tasks. */
export function SelectionActions({ tab, selection, actions }: SelectionActionsProps) {
  const { rows, clear } = selection;
  const turn = useRef(0);
  const each = (act: (row: TransferRowModel) => void) => async () => {
    const mine = ++turn.current;
    let start = performance.now();
    for (const row of rows) {
      // Something else is wanted of them now.
      if (mine !== turn.current) return;
      act(row);
      if (performance.now() - start < longestWork) continue;
      await new Promise(resolve => setTimeout(resolve));
      start = performance.now();
    }
  };
  const start = (row: TransferRowModel) => {
    if (row.raw.kind !== 'normal') return;
    if (row.actionsKind === 'paused') actions.resume(row);
    if (row.actionsKind === 'failed' && !isNewChoice(row.raw)) actions.retry(row);
  };
  const pause = (row: TransferRowModel) => {
    if (row.raw.kind === 'normal' && row.actionsKind === 'running') actions.pause(row);
  };
  const andClear = (run: () => unknown) => () => {
    run();
    clear();
  };
  const startAll = () => {
    tellOfChoices(rows);
    void each(start)();
  };
  const onRunning = [
    { label: translate('开始'), run: startAll },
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
