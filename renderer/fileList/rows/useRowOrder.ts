import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import {
  followChange,
  orderAtOnce,
  orderFirstRows,
  orderInSteps,
  type RowChoice,
  type RowOrder,
} from './rowOrder';

/** So many are put in order within a frame. */
const fewItems = 2000;
/** In milliseconds; the rest of the frame is for drawing it. */
const sliceLength = 5;

/** Items as a list shows them. Another object means another list or order, so keep it while nothing changes. */
export interface RowView<Item> extends RowChoice<Item> {
  /** Rows of one never stand in for those of another. */
  listKey: string;
}

export interface OrderedRows<Item> {
  items: readonly Item[];
  order: RowOrder;
}

interface ShownRows<Item> extends OrderedRows<Item> {
  view: RowView<Item>;
  /** All of it is in order, not only the first rows. */
  isWhole: boolean;
}

/**
 * The rows to draw. A long list that is put in another order keeps the old one on screen until the new one is ready.
 */
export function useRowOrder<Item>(items: readonly Item[], view: RowView<Item>): OrderedRows<Item> {
  const last = useRef<ShownRows<Item>>(undefined);
  const [finished, setFinished] = useState<ShownRows<Item>>();
  const rows = useMemo(
    () => (finished && fits(finished, items, view) ? finished : nextRows(last.current, items, view)),
    [finished, items, view],
  );
  useLayoutEffect(() => {
    last.current = rows;
  }, [rows]);
  const isReady = rows.isWhole && fits(rows, items, view);
  useEffect(
    () => (isReady ? undefined : orderInBackground(items, view, setFinished)),
    [isReady, items, view],
  );
  return rows;
}

const fits = <Item>(rows: ShownRows<Item>, items: readonly Item[], view: RowView<Item>) =>
  rows.items === items && rows.view === view;

function nextRows<Item>(
  last: ShownRows<Item> | undefined,
  items: readonly Item[],
  view: RowView<Item>,
): ShownRows<Item> {
  const whole = (order: RowOrder) => ({ items, view, order, isWhole: true });
  const followed = last?.view === view && last.isWhole ? followChange(last, items, view) : undefined;
  if (followed) return whole(followed);
  if (items.length <= fewItems) return whole(orderAtOnce(items, view));
  const mayStay =
    last &&
    last.order.length > 0 &&
    last.view.listKey === view.listKey &&
    last.view.includes === view.includes;
  return mayStay ? last : { items, view, order: orderFirstRows(items, view), isWhole: false };
}

/** Answers how to stop it. */
function orderInBackground<Item>(
  items: readonly Item[],
  view: RowView<Item>,
  onFinished: (rows: ShownRows<Item>) => void,
): () => void {
  const steps = orderInSteps(items, view);
  let isStopped = false;
  const run = async () => {
    while (!isStopped) {
      const end = performance.now() + sliceLength;
      while (performance.now() < end) {
        const step = steps.next();
        if (step.done) {
          onFinished({ items, view, order: step.value, isWhole: true });
          return;
        }
      }
      // Not `yield`, which comes back before the next frame is drawn.
      await scheduler.postTask(() => {});
    }
  };
  void run();
  return () => {
    isStopped = true;
  };
}
