import type { AccountEdits, EditStorage } from '../EditStorage';
import type { NativeOpenManager } from '../NativeOpenManager';
import { removeReclaimRecord } from '../records/reclaimRecords';
import { inspectReclaimCandidate, removeUnchangedEditFolder } from './reclaimCandidates';
import { isInCloud } from './reclaimEditCopies';

interface Needs {
  storage: EditStorage;
  edits: AccountEdits;
  manager: NativeOpenManager;
}

/**
 * These files and folders lie in the safe box now, and nobody else may read them here. Work copies stay that hold more than
 * the cloud, or beside which their editor has put something.
 */
export async function dropCopies(
  keys: readonly unknown[],
  { storage, edits, manager }: Needs,
): Promise<void> {
  const { sessions, backups } = edits;
  const root = sessions.rootDir;
  for (const { uuid, retainedBackupId, fileId, pdirKey, ppdirKey } of sessions.listRecords()) {
    if (retainedBackupId || ![fileId, pdirKey, ppdirKey].some(key => keys.includes(key))) continue;
    const isFree = () =>
      !manager.isMoving(fileId) &&
      !backups.hasPendingBackup(fileId) &&
      !storage.folders.isProtectedEditFolder(root, uuid);
    const found = isFree() && inspectReclaimCandidate(root, uuid, Number.POSITIVE_INFINITY);
    if (!found || !(await isInCloud(storage, edits, uuid, found)) || !isFree()) continue;
    if (!removeUnchangedEditFolder(root, uuid, Number.POSITIVE_INFINITY, found)) continue;
    sessions.remove(uuid);
    manager.forgetReclaimedWorkDirectory(uuid);
    removeReclaimRecord(root, uuid);
  }
}
