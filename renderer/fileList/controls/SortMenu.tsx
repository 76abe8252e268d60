import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { IconButton, Menu, type MenuItem } from '../../kit';
import type { SortSpec } from '../kinds/itemOrder';
import { fieldLabels } from './fieldLabels';

interface SortMenuProps {
  sort: SortSpec;
  onChange: (sort: SortSpec) => void;
}

/** The order of a view that has no heads to click. */
export function SortMenu({ sort, onChange }: SortMenuProps) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const labels = fieldLabels();
  const directions = { asc: translate('正序'), desc: translate('倒序') };
  const fieldItems = (['name', 'modifyTime', 'size'] as const).map(
    (field): MenuItem => ({
      key: field,
      label: labels[field],
      checked: field === sort.sortBy,
      onClick: () => onChange({ ...sort, sortBy: field }),
    }),
  );
  const directionItems = (['asc', 'desc'] as const).map(
    (sortDir): MenuItem => ({
      key: sortDir,
      label: directions[sortDir],
      checked: sortDir === sort.sortDir,
      onClick: () => sort.sortBy && sortDir !== sort.sortDir && onChange({ ...sort, sortDir }),
    }),
  );
  return (
    <>
      <IconButton
        ref={button}
        icon="sort"
        label={translate('排序')}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      <Menu
        open={open}
        anchor={button}
        label={translate('排序')}
        items={[...fieldItems, { key: 'line', type: 'separator' }, ...directionItems]}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
