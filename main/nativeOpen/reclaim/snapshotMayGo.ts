import path from 'node:path';
import { snapshotName } from '../records/editNames';
import { editPathKey } from '../records/editPaths';
import type { EditReferences } from '../records/editReferences';
import { sameOpenTarget } from '../records/editTargets';
import { fileKeyOf, type SnapshotRecords } from '../records/SnapshotRecords';
import type { EditSessionRecord } from '../records/sessionRecord';
import type { ReclaimCandidate } from './reclaimCandidates';

/** All that is recorded of an account's copies. */
export interface KnownCopies {
  /** What the transfer lists say. */
  references: EditReferences;
  sessions: ReadonlyMap<string, EditSessionRecord>;
  backups: ReturnType<SnapshotRecords['reclaimReferences']>;
}

/** Whether a snapshot was sent, given up, or replaced by a newer one that still waits. */
export function snapshotMayGo(
  known: KnownCopies,
  backupRoot: string,
  copyId: string,
  { file, name }: ReclaimCandidate,
): boolean {
  const { identities, locators } = known.backups;
  const locator = locators.get(copyId);
  const isDamaged = identities.has(copyId) && !identities.get(copyId);
  if (isDamaged) return false;
  if (!file || !name) return !identities.has(copyId) || locator?.releasedAt !== undefined;
  if (locator && snapshotName(locator.fileName) !== name) return false;
  return (
    wasUploaded(known, copyId, path.join(backupRoot, copyId, name), file.ctimeMs) ||
    wasReleased(known, copyId, file.ctimeMs) ||
    isSuperseded(known, copyId)
  );
}

function wasUploaded({ references, backups }: KnownCopies, copyId: string, file: string, changedAt: number) {
  const upload = references.completedPaths.get(editPathKey(file));
  if (!upload || changedAt > upload.completedAt) return false;
  const locator = backups.locators.get(copyId);
  const key = backups.identities.get(copyId);
  return (
    (!locator || locator.fileId === upload.fileId) &&
    (!key || key === fileKeyOf(upload.fileId)) &&
    (upload.copyId === copyId || locator !== undefined || key !== undefined)
  );
}

/** The last edit of a work copy stays: the copy still counts as newer than the cloud. */
function wasReleased({ sessions, backups }: KnownCopies, copyId: string, changedAt: number): boolean {
  const { releasedAt, workUuid = '' } = backups.locators.get(copyId) ?? {};
  const isLastEdit = sessions.get(workUuid)?.frozenBackupId === copyId;
  return releasedAt !== undefined && changedAt <= releasedAt && !isLastEdit;
}

function isSuperseded({ backups: { pending, identities, locators } }: KnownCopies, copyId: string): boolean {
  const locator = locators.get(copyId);
  const key = identities.get(copyId) ?? '';
  const newer = pending.get(key);
  if (!locator || !newer || newer.copyId === copyId || !newer.isThere) return false;
  return (
    identities.get(newer.copyId) === key &&
    [newer.manifest, locators.get(newer.copyId)].every(
      other => other?.workUuid === locator.workUuid && sameOpenTarget(other, locator),
    )
  );
}
