export function batchesOf<Item>(items: readonly Item[], size: number): Item[][] {
  const batches: Item[][] = [];
  for (let from = 0; from < items.length; from += size) batches.push(items.slice(from, from + size));
  return batches;
}

/** In the order in which the keys appear. */
export function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

const workers = 4;

/**
 * Runs the first batch alone, since what stands in its way stands in the way of all; then several at a time. After a
 * failure, or the answer false, no further batch begins.
 */
export async function runBatches<Item>(
  batches: readonly Item[][],
  run: (batch: Item[], index: number) => Promise<unknown>,
): Promise<void> {
  let next = 0;
  let isStopped = false;
  const runNext = async () => {
    const index = next++;
    let outcome: unknown = false;
    try {
      outcome = await run(batches[index]!, index);
    } finally {
      if (outcome === false) isStopped = true;
    }
  };
  const work = async () => {
    while (next < batches.length && !isStopped) await runNext();
  };
  if (!batches.length) return;
  await runNext();
  await Promise.all(Array.from({ length: Math.min(workers, batches.length - 1) }, work));
}

/** Lets so many run at a time; the others wait in their order. */
export class Slots {
  private readonly waiting: (() => void)[] = [];

  constructor(private free: number) {}

  async run<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    if (this.free > 0) this.free -= 1;
    else await new Promise<void>(resolve => this.waiting.push(resolve));
    try {
      return await work();
    } finally {
      const next = this.waiting.shift();
      if (next) next();
      else this.free += 1;
    }
  }
}
