import { useMemo, useRef } from 'react';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { ListBody } from '../../fileList/controls/ListBody';
import { useVirtualWindow } from '../../fileList/useVirtualWindow';
import { translate } from '../../foundation/i18n/i18n';
import { EmptyState } from '../../kit';
import { TransferRow } from './TransferRow';
import { inListOrder } from './taskOrder';
import './TransferList.css';

/** As `--vd-height-list-row` has it. */
const rowHeight = 56;

export function TransferList({ tasks }: { tasks: readonly TransferTaskSnapshot[] }) {
  const body = useRef<HTMLDivElement>(null);
  const rows = useMemo(() => inListOrder(tasks), [tasks]);
  const { startIndex, endIndex, ...spacers } = useVirtualWindow(body, {
    count: rows.length,
    columns: 1,
    rowHeight,
  });
  if (!rows.length) {
    return (
      <div className="transfer-list__empty">
        <EmptyState title={translate('暂无任务')} />
      </div>
    );
  }
  return (
    <div {...gridRoles.plainGrid} className="transfer-list">
      <div {...gridRoles.row} className="transfer-list__head">
        <span {...gridRoles.head}>{translate('名称')}</span>
        <span {...gridRoles.head}>{translate('状态')}</span>
      </div>
      <ListBody bodyRef={body} attributes={{ ...gridRoles.body, tabIndex: 0 }} margin={20} spacers={spacers}>
        {rows.slice(startIndex, endIndex).map(task => (
          <TransferRow key={task.id} task={task} />
        ))}
      </ListBody>
    </div>
  );
}
