import { gridRoles } from '../../fileList/controls/gridRoles';
import { translate } from '../../foundation/i18n/i18n';
import { IconButton, KitIcon, ProgressRing, Tooltip } from '../../kit';
import type { TransferRowModel } from './model/records';
import { canLocate, type RowActions } from './useRowActions';
import './TransferStatusCell.css';

interface TransferStatusCellProps {
  row: TransferRowModel;
  actions: RowActions;
  /** For an edit that didn't reach the cloud: shows its copy on this machine. */
  onRevealCopy?: (taskId: string) => void;
}

export function TransferStatusCell({ row, actions, onRevealCopy }: TransferStatusCellProps) {
  const { actionsKind, raw } = row;
  const main = mainControl(row, actions);
  const hasCopy =
    raw.kind === 'normal' &&
    raw.direction === 'upload' &&
    raw.status === 'failed' &&
    Boolean(raw.nativeEditFileId && raw.nativeEditLocalCopyId);
  const canRemove = actionsKind !== 'running' || raw.direction === 'upload';
  return (
    <span {...gridRoles.cell} className="transfer-status">
      {raw.status !== 'completed' && (
        <span className="transfer-status__text">
          <StatusText row={row} />
        </span>
      )}
      {hasCopy && onRevealCopy && (
        <IconButton
          className="transfer-status__copy"
          icon="folder-open"
          tabIndex={-1}
          label={translate('定位本地副本')}
          onClick={() => onRevealCopy(row.id)}
        />
      )}
      <span className="transfer-status__main">
        {actionsKind !== 'failed' && raw.status !== 'completed' && <StatusRing row={row} />}
        {main && (
          <IconButton icon={main.icon} tabIndex={-1} label={main.label} onClick={() => main.onClick(row)} />
        )}
      </span>
      {canRemove && (
        <IconButton
          className="transfer-status__remove"
          icon="delete"
          tabIndex={-1}
          label={translate('删除任务')}
          // Under the second click of a double-click lies the next row.
          onClick={({ detail }) => detail > 1 || actions.remove(row)}
        />
      )}
    </span>
  );
}

function StatusText({ row: { actionsKind, raw, speedText } }: { row: TransferRowModel }) {
  if (actionsKind === 'running') return speedText;
  if (actionsKind === 'paused') return translate('已暂停');
  if (actionsKind === 'done') return translate('已完成');
  const label = raw.status === 'canceled' ? translate('已取消') : translate('失败');
  return (
    <Tooltip text={label}>
      <span role="img" aria-label={label} className="transfer-status__failure">
        <KitIcon id="error-circle" size={18} />
      </span>
    </Tooltip>
  );
}

const ringStatuses = { running: 'normal', paused: 'paused', done: 'success', failed: 'error' } as const;

const StatusRing = ({ row: { actionsKind, name, value } }: { row: TransferRowModel }) => (
  <ProgressRing value={value} status={ringStatuses[actionsKind]} label={name}>
    {actionsKind === 'done' && <KitIcon id="check" size={16} />}
  </ProgressRing>
);

/** The one control that depends on how far the task is. */
function mainControl({ actionsKind, raw, isGroup }: TransferRowModel, actions: RowActions) {
  if (raw.status === 'completed') {
    if (!canLocate(raw)) return undefined;
    return { icon: 'folder-open', label: translate('打开所在位置'), onClick: actions.locate } as const;
  }
  if (raw.kind !== 'normal') return undefined;
  if (actionsKind === 'failed')
    return { icon: 'retry', label: translate('重试任务'), onClick: actions.retry } as const;
  // Its files are paused one by one, or all together.
  if (isGroup) return undefined;
  if (actionsKind === 'running')
    return { icon: 'pause-filled', label: translate('暂停任务'), onClick: actions.pause } as const;
  if (actionsKind === 'paused')
    return { icon: 'play-filled', label: translate('恢复任务'), onClick: actions.resume } as const;
  return undefined;
}
