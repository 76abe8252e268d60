import type { TransferTaskSnapshot } from '../../../common/transferTask';

const mostFinished = 1000;

const finishedAt = ({ completedAt, status, createdAt }: TransferTaskSnapshot) =>
  completedAt ?? (status === 'done' ? Number.POSITIVE_INFINITY : createdAt);

/** The finished tasks of a list that are too old to be kept. Edited copies hang on theirs, so those stay. */
export function trimmedHistory(tasks: readonly TransferTaskSnapshot[]): ReadonlySet<TransferTaskSnapshot> {
  const finished = tasks.filter(
    ({ status, nativeEditFileId, nativeEditLocalCopyId }) =>
      (status === 'completed' || status === 'done') && !nativeEditFileId && !nativeEditLocalCopyId,
  );
  if (finished.length <= mostFinished) return new Set();
  // Of equal ones, the later in the list counts as newer.
  const newestFirst = finished.reverse().sort((a, b) => finishedAt(b) - finishedAt(a) || 0);
  return new Set(newestFirst.slice(mostFinished));
}
