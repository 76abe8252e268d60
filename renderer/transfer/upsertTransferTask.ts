import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../common/transferTask';

/** Puts a task's newest report at its place in the list, -1 for none, and answers whether the task is new there. */
function upsertTransferTask(
  list: TransferTaskSnapshot[],
  snapshot: TransferTaskSnapshot,
  index: number,
): boolean {
  const held = list[index];
  if (!held) {
    const justCompleted = snapshot.status === 'completed' && !snapshot.completedAt;
    list.push(justCompleted ? { ...snapshot, completedAt: Date.now() } : snapshot);
    return true;
  }
  // Reports may overtake each other: a finished task doesn't run again.
  if (isTerminalTransferStatus(held.status) && !isTerminalTransferStatus(snapshot.status)) return false;
  list[index] = merge(held, snapshot);
  return false;
}

/** The new report holds, save for what only some reports carry. */
function merge(held: TransferTaskSnapshot, snapshot: TransferTaskSnapshot): TransferTaskSnapshot {
  const assigns = snapshot.downloadTargetAssigned;
  const otherTarget = assigns && snapshot.localFilePath !== held.localFilePath;
  const completes = snapshot.status === 'completed' && held.status !== 'completed';
  return {
    ...snapshot,
    createdAt: held.createdAt,
    completedAt: snapshot.completedAt ?? (completes ? Date.now() : held.completedAt),
    localFilePath:
      held.downloadTargetAssigned && !assigns
        ? held.localFilePath
        : (snapshot.localFilePath ?? held.localFilePath),
    downloadTargetAssigned: held.downloadTargetAssigned || (assigns ?? held.downloadTargetAssigned),
    downloadOverwriteIdentity: assigns ? snapshot.downloadOverwriteIdentity : held.downloadOverwriteIdentity,
    // A checkpoint belongs to one target file.
    downloadCheckpointVersion:
      snapshot.downloadCheckpointVersion ?? (otherTarget ? undefined : held.downloadCheckpointVersion),
    nativeEditFileId: held.nativeEditFileId || snapshot.nativeEditFileId,
    nativeEditLocalCopyId: held.nativeEditLocalCopyId || snapshot.nativeEditLocalCopyId,
    targetPath: snapshot.targetPath ?? held.targetPath,
    targetDirKey: snapshot.targetDirKey ?? held.targetDirKey,
    parentId: snapshot.parentId ?? held.parentId,
  };
}

/** Puts reports into their list, of which several may be of one task. Answers how many tasks are new. */
export function upsertTransferTasks(
  list: TransferTaskSnapshot[],
  snapshots: readonly TransferTaskSnapshot[],
): number {
  const reported = new Set(snapshots.map(({ id }) => id));
  const places = new Map<string, number>();
  for (let place = 0; place < list.length && places.size < reported.size; place++) {
    const { id } = list[place]!;
    if (reported.has(id)) places.set(id, place);
  }
  let inserted = 0;
  for (const snapshot of snapshots) {
    if (!upsertTransferTask(list, snapshot, places.get(snapshot.id) ?? -1)) continue;
    places.set(snapshot.id, list.length - 1);
    inserted++;
  }
  return inserted;
}
