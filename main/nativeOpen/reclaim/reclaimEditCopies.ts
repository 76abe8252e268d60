import { existsSync, lstatSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { setImmediate as breathe } from 'node:timers/promises';
import type { AccountEdits, EditStorage } from '../EditStorage';
import { byLastUse } from '../records/byLastUse';
import type { EditSessionStore } from '../records/EditSessionStore';
import { isGenuineEditFolder } from '../records/editPaths';
import type { EditReferences } from '../records/editReferences';
import { fileVersionOf, sameFileVersion } from '../records/fileVersion';
import { readReclaimRecord, removeReclaimRecord } from '../records/reclaimRecords';
import { fileKeyOf } from '../records/SnapshotRecords';
import type { EditSessionRecord } from '../records/sessionRecord';
import { neededCopies } from './neededCopies';
import {
  inspectReclaimCandidate,
  type ReclaimCandidate,
  removeUnchangedEditFolder,
} from './reclaimCandidates';
import { type KnownCopies, snapshotMayGo } from './snapshotMayGo';

const dayMs = 24 * 60 * 60 * 1000;
const leftoverAgeMs = 7 * dayMs;
const copyAgeMs = 30 * dayMs;

/** So many work copies stay however old they are. */
const keptCopies = 20;

interface Reclamation {
  uid: string;
  /** What the transfer lists need. */
  references: EditReferences;
  /** The records as they were before unsent edits were recovered. */
  beforeRecovery: ReadonlyMap<string, EditSessionRecord>;
  /** Nothing goes any more once this is false. */
  isCurrent(): boolean;
  /** The work copy of this cloud file is just being opened or handed over. */
  isMoving(fileId: string): boolean;
  onWorkRemoved(uuid: string): void;
  /** A folder could not be looked at or removed, and stays. */
  onError(code: string): void;
}

/** Removes work folders and snapshots that nobody can need any more. Whatever is in doubt stays. */
export async function reclaimEditCopies(storage: EditStorage, run: Reclamation): Promise<void> {
  const edits = storage.of(run.uid);
  const { sessions, backups } = edits;
  if (!run.isCurrent() || ![sessions.rootDir, backups.rootDir].every(isGenuineOrMissing)) return;
  const known: KnownCopies = {
    references: run.references,
    sessions: sessions.reclaimRecords(),
    backups: backups.records.reclaimReferences(),
  };
  const needed = neededCopies(known, run.beforeRecovery, uuid => backups.needsRetirementRetry(uuid));

  await sweep(storage, run, {
    root: backups.rootDir,
    ageMs: copyAgeMs,
    mayGo: (copyId, found) =>
      !needed.snapshots.has(copyId) && snapshotMayGo(known, backups.rootDir, copyId, found),
    forget(copyId) {
      backups.records.removeIdentity(copyId);
      backups.records.removeLocator(copyId);
    },
  });
  const records = [...known.sessions].map(([uuid, record]) => ({ ...record, uuid }));
  const lastUsed = byLastUse(sessions.rootDir, records).slice(0, keptCopies);
  for (const { uuid } of lastUsed) needed.work.add(uuid);
  await sweep(storage, run, {
    root: sessions.rootDir,
    ageMs: leftoverAgeMs,
    async mayGo(uuid, found) {
      const session = known.sessions.get(uuid);
      if (needed.work.has(uuid)) return false;
      if (!session) return isLeftover(sessions.rootDir, uuid, found);
      const isAtRest = () => !run.isMoving(session.fileId) && isUnused(sessions, uuid, found);
      return (
        isAtRest() &&
        !known.backups.pending.has(fileKeyOf(session.fileId)) &&
        (await isInCloud(storage, edits, uuid, found)) &&
        isAtRest()
      );
    },
    forget(uuid) {
      sessions.remove(uuid);
      run.onWorkRemoved(uuid);
      removeReclaimRecord(sessions.rootDir, uuid);
    },
  });
}

const isGenuineOrMissing = (root: string): boolean =>
  isGenuineEditFolder(root) || !lstatSync(root, { throwIfNoEntry: false });

interface Sweep {
  root: string;
  ageMs: number;
  mayGo(uuid: string, found: ReclaimCandidate): boolean | Promise<boolean>;
  forget(uuid: string): void;
}

async function sweep(storage: EditStorage, run: Reclamation, { root, ageMs, mayGo, forget }: Sweep) {
  const olderThan = Date.now() - ageMs;
  for (const uuid of lstatSync(root, { throwIfNoEntry: false }) ? readdirSync(root) : []) {
    // The rest of the host has its turn between two folders.
    await breathe();
    if (!run.isCurrent()) return;
    try {
      const isFree = () => run.isCurrent() && !storage.folders.isProtectedEditFolder(root, uuid);
      const found = isFree() && inspectReclaimCandidate(root, uuid, olderThan);
      if (!found || !(await mayGo(uuid, found)) || !isFree()) continue;
      if (removeUnchangedEditFolder(root, uuid, olderThan, found)) forget(uuid);
    } catch (error) {
      const { code = 'unknown' } = error as NodeJS.ErrnoException;
      if (code !== 'ENOENT') run.onError(code);
    }
  }
}

/** Nothing, or what a failed download has left. */
function isLeftover(root: string, uuid: string, { file, name }: ReclaimCandidate): boolean {
  if (!file) return true;
  const left = readReclaimRecord(root, uuid);
  return left?.name === name && sameFileVersion(left?.version, fileVersionOf(file));
}

/** Neither opened nor saved for a month. Copies from before openings were noted count as opened today. */
function isUnused(sessions: EditSessionStore, uuid: string, { file }: ReclaimCandidate): boolean {
  const session = sessions.read(uuid);
  if (!session || !file) return false;
  if (session.openedAt === undefined) sessions.note(uuid, { openedAt: Date.now() });
  const usedAt = Math.max(session.openedAt ?? Date.now(), file.mtimeMs);
  return usedAt < Date.now() - copyAgeMs;
}

/**
 * It holds what was last handed over for upload, and that has arrived: its snapshot stays as long as it waits, and also when
 * its upload has failed or was given up.
 */
export async function isInCloud(
  { sha1OfFile }: EditStorage,
  { sessions, backups }: AccountEdits,
  uuid: string,
  { name }: ReclaimCandidate,
): Promise<boolean> {
  const { localName, baselineSha1, frozenBackupId } = sessions.read(uuid) ?? {};
  if (!name || name !== localName || !baselineSha1) return false;
  if (frozenBackupId && existsSync(path.join(backups.rootDir, frozenBackupId))) return false;
  return (await sha1OfFile(path.join(sessions.rootDir, uuid, name))) === baselineSha1.toLowerCase();
}
