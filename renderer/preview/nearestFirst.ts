/** All others around the one at the index: the next, the one before, the next but one, and so on. */
export function nearestFirst<Item>(items: readonly Item[], index: number): Item[] {
  const found: Item[] = [];
  for (let distance = 1; distance < items.length; distance++) {
    for (const at of [index + distance, index - distance]) {
      if (at >= 0 && at < items.length) found.push(items[at]!);
    }
  }
  return found;
}
