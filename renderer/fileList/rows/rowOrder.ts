/** Which items of a list are shown, and in which order. */
export interface RowChoice<Item> {
  /** All, when it is missing. */
  includes?: (item: Item) => boolean;
  /** Equal items keep the order of the list. */
  compare: (a: Item, b: Item) => number;
}

/** Places in the list of items, in the order of their rows. No rows are made of items that nobody looks at. */
export type RowOrder = Uint32Array;

/** More new items than this are put in order by sorting all again. */
const mostNewcomers = 2000;
const runLength = 256;
/** More than a window shows. */
const firstRowCount = 200;

const placeComparison =
  <Item>(items: readonly Item[], { compare }: RowChoice<Item>) =>
  (a: number, b: number) =>
    compare(items[a]!, items[b]!) || a - b;

function includedPlaces<Item>(items: readonly Item[], { includes = () => true }: RowChoice<Item>): RowOrder {
  const places = new Uint32Array(items.length);
  let count = 0;
  for (let place = 0; place < items.length; place += 1) if (includes(items[place]!)) places[count++] = place;
  return places.subarray(0, count);
}

export const orderAtOnce = <Item>(items: readonly Item[], choice: RowChoice<Item>): RowOrder =>
  includedPlaces(items, choice).sort(placeComparison(items, choice));

/** The same for long lists, in steps so short that frames can be drawn between them. */
export function* orderInSteps<Item>(
  items: readonly Item[],
  choice: RowChoice<Item>,
): Generator<void, RowOrder> {
  const compare = placeComparison(items, choice);
  let from = includedPlaces(items, choice);
  const { length } = from;
  for (let start = 0; start < length; start += runLength) {
    from.subarray(start, start + runLength).sort(compare);
    yield;
  }
  let to: RowOrder = new Uint32Array(length);
  for (let width = runLength; width < length; width *= 2) {
    for (let start = 0; start < length; start += 2 * width) {
      const middle = Math.min(start + width, length);
      const end = Math.min(middle + width, length);
      let left = start;
      let right = middle;
      for (let place = start; place < end; place += 1) {
        const takesLeft = left < middle && (right === end || compare(from[left]!, from[right]!) < 0);
        to[place] = takesLeft ? from[left++]! : from[right++]!;
        if (place % runLength === 0) yield;
      }
    }
    [from, to] = [to, from];
  }
  return from;
}

/** Has the first rows right, which is all that one frame has time for; the others follow as they come. */
export function orderFirstRows<Item>(items: readonly Item[], choice: RowChoice<Item>): RowOrder {
  const compare = placeComparison(items, choice);
  const places = includedPlaces(items, choice);
  const { length } = places;
  // A sorted sample of some 500 rows tells which row comes soon after the first ones: only those before it are sorted.
  const step = Math.ceil(length / 500);
  const samples = Uint32Array.from(
    { length: Math.floor(length / step) || 0 },
    (_, index) => places[index * step]!,
  );
  const limit = samples.sort(compare)[Math.ceil(firstRowCount / step) + 3];
  if (limit === undefined) return places.sort(compare);

  const order = new Uint32Array(length);
  let first = 0;
  let last = length;
  for (const place of places) {
    if (compare(place, limit) <= 0) order[first++] = place;
    else order[--last] = place;
  }
  order.subarray(0, first).sort(compare);
  order.subarray(first).reverse();
  return order;
}

/**
 * The order after some items have come, gone or changed, without sorting all of them again. Nothing when too much is
 * different.
 */
export function followChange<Item>(
  before: { items: readonly Item[]; order: RowOrder },
  items: readonly Item[],
  choice: RowChoice<Item>,
): RowOrder | undefined {
  const { newPlaces, newcomers } = compareLists(before.items, items);
  if (newcomers.end - newcomers.from > mostNewcomers) return undefined;
  const compare = placeComparison(items, choice);
  const added: number[] = [];
  for (let place = newcomers.from; place < newcomers.end; place += 1) {
    if (choice.includes?.(items[place]!) ?? true) added.push(place);
  }
  added.sort(compare);
  const kept = new Uint32Array(before.order.length);
  let keptCount = 0;
  for (const place of before.order) {
    const now = newPlaces[place]!;
    if (now !== gone) kept[keptCount++] = now;
  }

  const order = new Uint32Array(keptCount + added.length);
  let taken = 0;
  added.forEach((place, count) => {
    const end = firstBehind(kept, taken, keptCount, other => compare(place, other) < 0);
    order.set(kept.subarray(taken, end), taken + count);
    order[end + count] = place;
    taken = end;
  });
  order.set(kept.subarray(taken, keptCount), taken + added.length);
  return order;
}

const gone = 0xffffffff;

/**
 * Where each old item stands now, and where those stand that seem new. Lists grow at their ends and shrink anywhere,
 * so one walk from each end tells all.
 */
function compareLists<Item>(old: readonly Item[], items: readonly Item[]) {
  const newPlaces = new Uint32Array(old.length).fill(gone);
  let head = 0;
  for (; head < old.length && old[head] === items[head]; head += 1) newPlaces[head] = head;
  let end = items.length;
  for (let place = old.length - 1; place >= head && end > head; place -= 1) {
    if (old[place] === items[end - 1]) newPlaces[place] = end -= 1;
  }
  return { newPlaces, newcomers: { from: head, end } };
}

/** The first place between the two whose element lies behind, in a list where all that do stand at the end. */
function firstBehind(
  list: RowOrder,
  start: number,
  end: number,
  isBehind: (element: number) => boolean,
): number {
  let low = start;
  let high = end;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (isBehind(list[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}
