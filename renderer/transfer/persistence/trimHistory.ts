import type { TransferTaskSnapshot } from '../../../common/transferTask';

const mostFinished = 1000;

const finishedAt = ({ completedAt, status, createdAt }: TransferTaskSnapshot) =>
  completedAt ?? (status === 'done' ? Number.POSITIVE_INFINITY : createdAt);

/**
 * The finished tasks of a list that are too old to be kept. The newest that lie in no folder stay in any case: people
 * see those, and a folder of thousands would push them out. Edited copies hang on their tasks, so those stay, too.
 */
export function trimmedHistory(tasks: readonly TransferTaskSnapshot[]): ReadonlySet<TransferTaskSnapshot> {
  const finished = tasks.filter(
    ({ status, nativeEditFileId, nativeEditLocalCopyId }) =>
      (status === 'completed' || status === 'done') && !nativeEditFileId && !nativeEditLocalCopyId,
  );
  if (finished.length <= mostFinished) return new Set();
  // Of equal ones, the later in the list counts as newer.
  const newestFirst = finished.reverse().sort((a, b) => finishedAt(b) - finishedAt(a) || 0);
  const inNoFolder = newestFirst.filter(({ parentId }) => !parentId);
  const kept = new Set([...newestFirst.slice(0, mostFinished), ...inNoFolder.slice(0, mostFinished)]);
  return new Set(newestFirst.filter(task => !kept.has(task)));
}
