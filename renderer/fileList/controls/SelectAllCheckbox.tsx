import { translate } from '../../foundation/i18n/i18n';
import { Checkbox } from '../../kit';

interface SelectAllCheckboxProps {
  total: number;
  selectedCount: number;
  /** More rows are to come, so these aren't all. */
  hasMore?: boolean;
  onToggle: (selectAll: boolean) => void;
  ariaLabel?: string;
}

export function SelectAllCheckbox({ total, selectedCount, hasMore, ...props }: SelectAllCheckboxProps) {
  if (total <= 0) return null;
  const isAll = selectedCount >= total;
  return (
    <Checkbox
      aria-label={props.ariaLabel ?? translate('全选')}
      checked={isAll && !hasMore}
      mixed={selectedCount > 0 && (!isAll || hasMore)}
      onChange={() => props.onToggle(!isAll)}
    />
  );
}
