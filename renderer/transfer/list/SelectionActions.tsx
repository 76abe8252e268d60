import { translate } from '../../foundation/i18n/i18n';
import type { Transfer } from '../useTransfer';
import { BulkActions } from './BulkActions';
import type { TransferTab } from './model/tabRows';
import { quietly } from './quietly';
import { tellOfChoices } from './tellOfChoices';
import type { TransferSelection } from './useTransferSelection';

interface SelectionActionsProps {
  tab: TransferTab;
  selection: TransferSelection;
  transfer: Transfer;
}

/** What can be done with the selected tasks. */
export function SelectionActions({ tab, selection: { rows, clear }, transfer }: SelectionActionsProps) {
  const { startSelected, pauseSelected, cancelSelected, clearSelected } = transfer;
  const ids = rows.map(({ id }) => id);
  const start = () => {
    quietly(startSelected.run(ids));
    tellOfChoices(rows);
  };
  const cancel = () => {
    quietly(cancelSelected.run(ids));
    clear();
  };
  const remove = () => {
    quietly(clearSelected.run(ids));
    clear();
  };
  const onRunning = [
    { label: translate('开始'), run: start },
    { label: translate('暂停'), run: () => quietly(pauseSelected.run(ids)) },
    { label: translate('取消'), run: cancel },
  ];
  const onCompleted = [{ label: translate('删除记录'), run: remove }];
  return (
    <>
      <span className="transfer-bulk__count" role="status">
        {translate('已选 {{count}} 项', { count: rows.length })}
      </span>
      <BulkActions actions={tab === 'completed' ? onCompleted : onRunning} />
    </>
  );
}
