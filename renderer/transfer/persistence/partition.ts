import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { emptyLists, type ListOrders, listNames, type TaskLists } from './records';
import { trimmedHistory } from './trimHistory';

const mostInChunk = 200;
const unfinished: readonly TransferTaskStatus[] = ['done', 'running', 'paused', 'queued', 'preparing'];

const isHistory = ({ status }: TransferTaskSnapshot) => status === 'completed' || status === 'failed';

export interface Partition {
  inline: TaskLists;
  order: ListOrders;
  chunks: Map<number, TaskLists>;
}

/**
 * Divides the lists into what changes and what doesn't. `chunkOf` tells where each finished task lies, and learns it of
 * new ones: a task stays in its chunk, so that old chunks need not be written again.
 */
export function partitionLists(
  lists: TaskLists,
  chunkOf: Map<string, number>,
  writtenChunks: Iterable<number>,
): Partition {
  const kept = listNames.map(name => {
    const trimmed = trimmedHistory(lists[name]);
    return lists[name].filter(
      task => (isHistory(task) || unfinished.includes(task.status)) && !trimmed.has(task),
    );
  });
  const history = new Set(kept.flatMap(tasks => tasks.filter(isHistory).map(({ id }) => id)));
  const counts = new Map<number, number>();
  for (const [id, chunk] of chunkOf) {
    if (history.has(id)) counts.set(chunk, (counts.get(chunk) ?? 0) + 1);
    else chunkOf.delete(id);
  }
  let current = Math.max(0, ...counts.keys(), ...writtenChunks);
  const placeOf = (id: string): number => {
    const known = chunkOf.get(id);
    if (known !== undefined) return known;
    if ((counts.get(current) ?? 0) >= mostInChunk) current++;
    counts.set(current, (counts.get(current) ?? 0) + 1);
    chunkOf.set(id, current);
    return current;
  };

  const inline = emptyLists();
  const order: ListOrders = { uploads: [], downloads: [], offline: [] };
  const chunks = new Map<number, TaskLists>();
  for (const [at, name] of listNames.entries()) {
    for (const task of kept[at]!) {
      if (!isHistory(task)) {
        inline[name].push(task);
        order[name].push(task.id);
        continue;
      }
      const chunk = placeOf(task.id);
      if (!chunks.has(chunk)) chunks.set(chunk, emptyLists());
      chunks.get(chunk)![name].push(task);
      const last = order[name].at(-1);
      if (Array.isArray(last) && last[0] === chunk) last[1]++;
      else order[name].push([chunk, 1]);
    }
  }
  return { inline, order, chunks };
}
