import { translate } from '../../foundation/i18n/i18n';
import { Checkbox } from '../../kit';

interface SelectAllCheckboxProps {
  total: number;
  selectedCount: number;
  onToggle: (selectAll: boolean) => void;
  ariaLabel?: string;
}

export function SelectAllCheckbox({ total, selectedCount, onToggle, ariaLabel }: SelectAllCheckboxProps) {
  if (total <= 0) return null;
  const isAll = selectedCount >= total;
  return (
    <Checkbox
      aria-label={ariaLabel ?? translate('全选')}
      checked={isAll}
      mixed={selectedCount > 0 && !isAll}
      onChange={() => onToggle(!isAll)}
    />
  );
}
