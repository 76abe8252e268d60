import type { ReactNode } from 'react';
import { KitIcon } from '../../kit';
import type { SortField, SortSpec } from '../kinds/itemOrder';
import { fieldLabels } from './fieldLabels';
import { gridRoles } from './gridRoles';
import { ListBody, type ListBodyProps } from './ListBody';
import './FileTable.css';

const columns = ['name', 'modifyTime', 'type', 'size'] as const;

interface FileTableProps extends ListBodyProps {
  /** Other heads than the usual ones. */
  headerLabels?: Partial<Record<SortField, string>>;
  sort?: SortSpec;
  /** Without it the heads are plain texts. */
  onSortChange?: (sort: SortSpec) => void;
  selectAllSlot?: ReactNode;
}

export function FileTable(props: FileTableProps) {
  const { sort, onSortChange } = props;
  const labels = { ...fieldLabels(), ...props.headerLabels };
  return (
    <div {...gridRoles.grid} className="file-table">
      <div {...gridRoles.row} className="file-table__head">
        <span {...gridRoles.head}>{props.selectAllSlot}</span>
        {columns.map(field =>
          onSortChange && field !== 'type' ? (
            <SortHead key={field} label={labels[field]} field={field} sort={sort} onChange={onSortChange} />
          ) : (
            <span key={field} {...gridRoles.head}>
              {labels[field]}
            </span>
          ),
        )}
      </div>
      <ListBody {...props} attributes={gridRoles.body} margin={20} />
    </div>
  );
}

interface SortHeadProps {
  label: string;
  field: SortField;
  sort?: SortSpec;
  onChange: (sort: SortSpec) => void;
}

const ariaSorts = { asc: 'ascending', desc: 'descending', none: 'none' } as const;

function SortHead({ label, field, sort, onChange }: SortHeadProps) {
  const direction = sort?.sortBy === field ? sort.sortDir : undefined;
  const head = { ...gridRoles.head, 'aria-sort': ariaSorts[direction ?? 'none'] };
  return (
    <span {...head}>
      <button
        type="button"
        className="file-table__sort"
        onClick={() => onChange({ sortBy: field, sortDir: direction === 'desc' ? 'asc' : 'desc' })}
      >
        {label}
        {direction && <KitIcon id={direction === 'asc' ? 'arrow-up' : 'arrow-down'} size={12} />}
      </button>
    </span>
  );
}
