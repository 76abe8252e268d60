import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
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

/** A folder as a list shows it. Another object means another list or order, so keep it while nothing changes. */
export interface RowView extends RowChoice {
  dirKey: string;
}

export interface OrderedRows {
  items: readonly DiskItem[];
  order: RowOrder;
}

interface ShownRows extends OrderedRows {
  view: RowView;
  /** All of it is in order, not only the first rows. */
  isWhole: boolean;
}

/**
 * The rows to draw. A long list that is put in another order keeps the old one on screen until the new one is ready.
 */
export function useRowOrder(items: readonly DiskItem[], view: RowView): OrderedRows {
  const last = useRef<ShownRows>(undefined);
  const [finished, setFinished] = useState<ShownRows>();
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

const fits = (rows: ShownRows, items: readonly DiskItem[], view: RowView) =>
  rows.items === items && rows.view === view;

function nextRows(last: ShownRows | undefined, items: readonly DiskItem[], view: RowView): ShownRows {
  const whole = (order: RowOrder) => ({ items, view, order, isWhole: true });
  const followed = last?.view === view && last.isWhole ? followChange(last, items, view) : undefined;
  if (followed) return whole(followed);
  if (items.length <= fewItems) return whole(orderAtOnce(items, view));
  const mayStay =
    last && last.order.length > 0 && last.view.dirKey === view.dirKey && last.view.includes === view.includes;
  return mayStay ? last : { items, view, order: orderFirstRows(items, view), isWhole: false };
}

/** Answers how to stop it. */
function orderInBackground(
  items: readonly DiskItem[],
  view: RowView,
  onFinished: (rows: ShownRows) => void,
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
