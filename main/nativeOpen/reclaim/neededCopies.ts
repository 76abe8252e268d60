import type { EditSessionRecord } from '../records/sessionRecord';
import type { KnownCopies } from './snapshotMayGo';

/** The ids of work folders and snapshots that must stay, whatever is in them. */
export function neededCopies(
  { references, sessions, backups }: KnownCopies,
  /** The records as they were before unsent edits were recovered. */
  sessionsBefore: ReadonlyMap<string, EditSessionRecord>,
  needsRetirementRetry: (workUuid: string) => boolean,
) {
  const snapshots = new Set(references.snapshots);
  const work = new Set(references.work);
  for (const [uuid, { retainedBackupId }] of [...sessionsBefore, ...sessions]) {
    if (retainedBackupId) snapshots.add(retainedBackupId);
    if (retainedBackupId || !sessions.has(uuid) || needsRetirementRetry(uuid)) work.add(uuid);
  }
  for (const { copyId, manifest } of backups.pending.values()) {
    snapshots.add(copyId);
    if (manifest.workUuid) work.add(manifest.workUuid);
  }
  for (const [copyId, locator] of backups.locators) {
    const isKept =
      !locator ||
      locator.retainedAt ||
      sessions.get(locator.workUuid)?.retiredAt ||
      needsRetirementRetry(locator.workUuid);
    if (isKept) snapshots.add(copyId);
    if (locator && snapshots.has(copyId)) work.add(locator.workUuid);
  }
  return { work, snapshots };
}
