import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { putTaskRight } from './putRight';
import { emptyLists, listNames, type TaskLists, type TransferPersistenceMeta } from './records';
import { trimmedHistory } from './trimHistory';

/** Puts the lists together again. `chunkOf` answers nothing for a chunk that is lost. */
export function restoreLists(
  meta: Partial<TransferPersistenceMeta>,
  chunkOf: (chunk: number) => Partial<TaskLists> | undefined,
): TaskLists {
  const lists = emptyLists();
  const chunks = new Map(meta.order ? meta.chunks?.map(number => [number, chunkOf(number)] as const) : []);
  for (const name of listNames) {
    const restored = meta.order
      ? restoreList({
          inline: meta[name] ?? [],
          order: meta.order[name] ?? [],
          chunks: new Map(Array.from(chunks, ([number, chunk]) => [number, chunk?.[name] ?? []])),
        })
      : (meta[name] ?? []);
    const trimmed = trimmedHistory(restored);
    lists[name] = restored.filter(task => !trimmed.has(task)).map(putTaskRight);
  }
  return lists;
}

/**
 * A kill between two writes leaves chunks that are newer than the order: then a task may stand in both places, and runs
 * may be too short. Each task is taken once, as its chunk knows it, and none is dropped.
 */
function restoreList({
  inline,
  order,
  chunks,
}: {
  inline: TransferTaskSnapshot[];
  order: TransferPersistenceMeta['order']['uploads'];
  chunks: Map<number, TransferTaskSnapshot[]>;
}): TransferTaskSnapshot[] {
  const byId = new Map([...inline, ...[...chunks.values()].flat()].map(task => [task.id, task]));
  const restored = new Map<string, TransferTaskSnapshot>();
  const take = (task: TransferTaskSnapshot | undefined) => {
    if (task && !restored.has(task.id)) restored.set(task.id, byId.get(task.id)!);
  };
  const read = new Map<number, number>();
  for (const entry of order) {
    if (typeof entry === 'string') {
      take(byId.get(entry));
      continue;
    }
    const [chunk, count] = entry;
    const from = read.get(chunk) ?? 0;
    read.set(chunk, from + count);
    for (const task of chunks.get(chunk)?.slice(from, from + count) ?? []) take(task);
  }
  for (const tasks of chunks.values()) for (const task of tasks) take(task);
  return [...restored.values()];
}
