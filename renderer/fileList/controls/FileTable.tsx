import type { ReactNode } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { KitIcon } from '../../kit';
import type { SortField, SortSpec } from '../kinds/itemOrder';
import { type FileColumn, usualColumns } from './columns';
import { fieldLabels } from './fieldLabels';
import { type GridSize, gridRoles, gridSize } from './gridRoles';
import { ListBody, type ListBodyProps } from './ListBody';
import './FileTable.css';

/** The row of heads isn't counted. */
export interface FileTableProps extends ListBodyProps, GridSize {
  /** The rows need the same. */
  columns?: readonly FileColumn[];
  /** Other heads than the usual ones. */
  headerLabels?: Partial<Record<SortField, string>>;
  sort?: SortSpec;
  /** Without it the heads are plain texts. */
  onSortChange?: (sort: SortSpec) => void;
  selectAllSlot?: ReactNode;
}

export function FileTable(props: FileTableProps) {
  const { columns = usualColumns, rowCount, sort, onSortChange } = props;
  const labels = { ...fieldLabels(), sharer: translate('共享人'), ...props.headerLabels };
  return (
    <div {...gridRoles.grid} {...gridSize({ rowCount: rowCount + 1 })} className="file-table">
      <div {...gridRoles.row} className="file-table__head">
        <span {...gridRoles.head}>{props.selectAllSlot}</span>
        {(['name', ...columns] as const).map(field =>
          onSortChange && field !== 'type' && field !== 'sharer' ? (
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
