import { useMemo } from 'react';
import { type RowView, useRowOrder } from './useRowOrder';
import { indexOfRow, type RowIds, useRowSelection } from './useRowSelection';

export interface ListRows<Item> extends RowIds {
  itemAt: (index: number) => Item;
}

export const itemsIn = <Item>({ count, itemAt }: ListRows<Item>): Item[] =>
  Array.from({ length: count }, (_, index) => itemAt(index));

/** Lists tell their rows by id: it makes a function of such ids from one of items. */
export const forItemsOf =
  <Item>(rows: ListRows<Item>) =>
  (act: (item: Item) => void) =>
  (id: string): void => {
    const index = indexOfRow(rows, id);
    if (index >= 0) act(rows.itemAt(index));
  };

/**
 * The rows of any list of items: in order, and with those that are selected. `idOf` tells them apart; the place in the
 * list is for items without a key of their own.
 */
export function useListRows<Item>(
  items: readonly Item[],
  idOf: (item: Item, place: number) => string,
  view: RowView<Item>,
) {
  const shown = useRowOrder(items, view);
  const rows = useMemo((): ListRows<Item> => {
    const { items, order } = shown;
    return {
      count: order.length,
      itemAt: index => items[order[index]!]!,
      idAt: index => idOf(items[order[index]!]!, order[index]!),
    };
  }, [shown, idOf]);

  return {
    rows,
    ...useSelectedRows(rows),
    /** A long list is still being put in order: the rows are those from before. */
    isOrdering: shown.items !== items,
  };
}

/** Which of the rows are selected. */
export function useSelectedRows<Item>(rows: ListRows<Item>) {
  const selection = useRowSelection(rows);
  const { selected } = selection;
  /** Of the rows that are there: others may have gone since they were selected. */
  const selectedItems = useMemo(() => {
    const found: Item[] = [];
    if (selected.size === 0) return found;
    for (let index = 0; index < rows.count; index += 1) {
      if (selected.has(rows.idAt(index))) found.push(rows.itemAt(index));
    }
    return found;
  }, [rows, selected]);

  return {
    selection,
    selectedItems,
    /** For the end of an action on these items: what was selected while it ran stays selected. */
    clearSelection: () => selection.letGoOf(selected),
  };
}
