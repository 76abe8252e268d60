import { useEffect, useEffectEvent, useMemo, useRef } from 'react';
import { gridRoles, gridSize } from '../../fileList/controls/gridRoles';
import { ListBody } from '../../fileList/controls/ListBody';
import { useRowFocus } from '../../fileList/rows/useRowFocus';
import { indexOfRow } from '../../fileList/rows/useRowSelection';
import { useVirtualWindow } from '../../fileList/useVirtualWindow';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { joinClasses, nextFrame } from '../../kit';
import type { TransferRowModel } from './model/records';
import { TransferRow, type TransferRowProps } from './TransferRow';
import { TransferTableHeader } from './TransferTableHeader';
import { useTableKeys } from './useTableKeys';
import type { TransferSelection } from './useTransferSelection';
import './TransferTable.css';

/** As `--vd-height-list-row` has it. */
const rowHeight = 56;

interface TransferTableProps
  extends Pick<TransferRowProps, 'completed' | 'showType' | 'actions' | 'onToggleGroup' | 'onRevealCopy'> {
  rows: readonly TransferRowModel[];
  selection: TransferSelection;
  /** Another list, which begins at its top. */
  resetKey: string;
  /** A row to bring into view: a new record each time. */
  shown?: { id: string };
}

export function TransferTable({ rows, selection, resetKey, shown, ...shared }: TransferTableProps) {
  const { completed, showType } = shared;
  const { usedSpace = 0, totalSpace = 0 } = useUser().userInfo ?? {};
  const body = useRef<HTMLDivElement>(null);
  const ids = useMemo(() => ({ count: rows.length, idAt: (index: number) => rows[index]!.id }), [rows]);
  const { startIndex, endIndex, topSpacer, bottomSpacer, scrollToIndex } = useVirtualWindow(body, {
    count: rows.length,
    columns: 1,
    rowHeight,
    resetKey,
  });
  const focus = useRowFocus(body, ids);
  useTableKeys({ body, rows: ids, rowHeight, focus, selection, scrollToIndex });

  const show = useEffectEvent((id: string) => {
    const index = indexOfRow(ids, id);
    if (index < 0) return;
    focus.choose(id);
    const row = body.current?.querySelector(`[data-row-id="${CSS.escape(id)}"]`);
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    if (row) row.scrollIntoView({ block: 'center', behavior: isCalm ? 'auto' : 'smooth' });
    else scrollToIndex(index, 'center');
  });
  useEffect(() => {
    if (!shown) return;
    // The rows of another tab are drawn with the first, and measured with the second.
    let stop = nextFrame(() => {
      stop = nextFrame(() => show(shown.id));
    });
    return () => stop();
  }, [shown]);

  return (
    <div
      {...gridRoles.grid}
      {...gridSize({ label: translate('任务列表'), rowCount: rows.length + 1 })}
      className={joinClasses(
        'transfer-table',
        completed && 'transfer-table--completed',
        showType && 'transfer-table--typed',
      )}
    >
      <TransferTableHeader
        total={rows.length}
        selectedCount={selection.rows.length}
        completed={completed}
        showType={showType}
        onToggleAll={selection.toggleAll}
      />
      <ListBody
        bodyRef={body}
        bodyEvents={focus.events}
        attributes={gridRoles.body}
        margin={20}
        spacers={{ topSpacer, bottomSpacer }}
      >
        {rows.slice(startIndex, endIndex).map((row, offset) => (
          <TransferRow
            key={row.id}
            {...shared}
            row={row}
            rowIndex={startIndex + offset + 2}
            selected={selection.ids.has(row.id)}
            usedSpace={usedSpace}
            totalSpace={totalSpace}
            onToggle={selection.toggle}
          />
        ))}
      </ListBody>
    </div>
  );
}
