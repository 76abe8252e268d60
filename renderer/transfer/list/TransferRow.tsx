import { memo } from 'react';
import { FileTypeIcon } from '../../fileList/controls/FileTypeIcon';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { translate } from '../../foundation/i18n/i18n';
import { Checkbox, EllipsisText, IconButton } from '../../kit';
import { formatTransferEta, formatTransferTime } from './model/formatTransfer';
import type { TransferRowModel } from './model/records';
import { transferFileKind } from './model/transferFileKind';
import { TransferFailure } from './TransferFailure';
import { TransferStatusCell } from './TransferStatusCell';
import type { RowActions } from './useRowActions';

export interface TransferRowProps {
  row: TransferRowModel;
  rowIndex: number;
  selected: boolean;
  /** On the tab of finished tasks. */
  completed: boolean;
  /** Uploads and downloads stand side by side. */
  showType: boolean;
  usedSpace: number;
  totalSpace: number;
  actions: RowActions;
  onToggle: (id: string) => void;
  onToggleGroup: (id: string) => void;
  onRevealCopy?: (taskId: string) => void;
}

/** Drawn again only when one of these is another: a list has thousands of rows, of which few move. */
export const TransferRow = memo(function TransferRow(props: TransferRowProps) {
  const { row, selected, completed, showType, onToggle } = props;
  const { id, name, indentLevel = 0 } = row;
  return (
    // Tab leads to one row alone, which `RowFocus` chooses.
    <div
      {...gridRoles.row}
      {...{ 'aria-selected': selected, 'aria-rowindex': props.rowIndex }}
      tabIndex={-1}
      data-row-id={id}
      className="transfer-row"
    >
      <span {...gridRoles.cell} className="transfer-row__check">
        <Checkbox
          tabIndex={-1}
          aria-label={translate('选择 {{name}}', { name })}
          checked={selected}
          onChange={() => onToggle(id)}
        />
      </span>
      <span {...gridRoles.cell} className="transfer-row__name" style={{ paddingLeft: 20 * indentLevel }}>
        <NameCell {...props} />
      </span>
      <span {...gridRoles.cell} className="transfer-row__size">
        <SizeCell {...props} />
      </span>
      {completed ? (
        <>
          <span {...gridRoles.cell}>{formatTransferTime(row.completedAt)}</span>
          {showType && (
            <span {...gridRoles.cell}>{row.dir === 'up' ? translate('上传') : translate('下载')}</span>
          )}
        </>
      ) : (
        <span {...gridRoles.cell}>{row.actionsKind === 'running' && formatTransferEta(row.etaSec)}</span>
      )}
      <TransferStatusCell row={row} actions={props.actions} onRevealCopy={props.onRevealCopy} />
    </div>
  );
});

function NameCell({ row, onToggleGroup }: TransferRowProps) {
  const { id, name, fileExt, isGroup, isExpanded, childCount } = row;
  if (!isGroup) {
    return (
      <>
        <FileTypeIcon type={transferFileKind(name)} ext={fileExt} size={36} />
        <EllipsisText text={name} />
      </>
    );
  }
  return (
    <>
      <IconButton
        size="small"
        className="transfer-row__toggle"
        icon="chevron-right"
        tabIndex={-1}
        label={isExpanded ? translate('折叠 {{name}}', { name }) : translate('展开 {{name}}', { name })}
        tip={isExpanded ? translate('折叠') : translate('展开')}
        aria-expanded={isExpanded}
        onClick={() => onToggleGroup(id)}
      />
      <FileTypeIcon type="folder" size={36} />
      <EllipsisText text={name} />
      {childCount !== undefined && (
        <span className="transfer-row__count">{translate('（{{count}} 项）', { count: childCount })}</span>
      )}
    </>
  );
}

function SizeCell({ row, completed, usedSpace, totalSpace, actions }: TransferRowProps) {
  const { fileSize, value, actionsKind } = row;
  if (completed) return fileSize;
  return (
    <>
      <span>{`${fileSize} (${Math.round(value * 100)}%)`}</span>
      {actionsKind === 'failed' && (
        <TransferFailure
          row={row}
          usedSpace={usedSpace}
          totalSpace={totalSpace}
          onBuy={actions.buyCapacity}
        />
      )}
    </>
  );
}
