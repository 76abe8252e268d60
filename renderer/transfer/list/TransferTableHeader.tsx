import { gridRoles } from '../../fileList/controls/gridRoles';
import { SelectAllCheckbox } from '../../fileList/controls/SelectAllCheckbox';
import { translate } from '../../foundation/i18n/i18n';

interface TransferTableHeaderProps {
  total: number;
  selectedCount: number;
  completed: boolean;
  showType: boolean;
  onToggleAll: () => void;
}

export function TransferTableHeader(props: TransferTableHeaderProps) {
  const { total, selectedCount, completed, showType, onToggleAll } = props;
  const labels = completed
    ? [translate('时间'), ...(showType ? [translate('类型')] : []), translate('操作')]
    : [translate('预计完成'), translate('状态')];
  return (
    <div {...gridRoles.row} className="transfer-head">
      <span {...gridRoles.head} className="transfer-row__check">
        <SelectAllCheckbox total={total} selectedCount={selectedCount} onToggle={onToggleAll} />
      </span>
      {[translate('名称'), translate('大小'), ...labels].map(label => (
        <span key={label} {...gridRoles.head}>
          {label}
        </span>
      ))}
    </div>
  );
}
