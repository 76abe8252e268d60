import { lstatSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { setImmediate as breathe } from 'node:timers/promises';
import type { EditStorage } from '../EditStorage';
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
const workAgeMs = 7 * dayMs;
const snapshotAgeMs = 30 * dayMs;

interface Reclamation {
  uid: string;
  /** What the transfer lists need. */
  references: EditReferences;
  /** The records as they were before unsent edits were recovered. */
  beforeRecovery: ReadonlyMap<string, EditSessionRecord>;
  /** Nothing goes any more once this is false. */
  isCurrent(): boolean;
  isWorkActive(uuid: string, fileId: string | undefined): boolean;
  onWorkRemoved(uuid: string): void;
  /** A folder could not be looked at or removed, and stays. */
  onError(code: string): void;
}

/** Removes work folders and snapshots that nobody can need any more. Whatever is in doubt stays. */
export async function reclaimEditCopies(storage: EditStorage, run: Reclamation): Promise<void> {
  const { sessions, backups } = storage.of(run.uid);
  if (!run.isCurrent() || ![sessions.rootDir, backups.rootDir].every(isGenuineOrMissing)) return;
  const known: KnownCopies = {
    references: run.references,
    sessions: sessions.reclaimRecords(),
    backups: backups.records.reclaimReferences(),
  };
  const needed = neededCopies(known, run.beforeRecovery, uuid => backups.needsRetirementRetry(uuid));

  await sweep(storage, run, {
    root: backups.rootDir,
    ageMs: snapshotAgeMs,
    mayGo: (copyId, found) =>
      !needed.snapshots.has(copyId) && snapshotMayGo(known, backups.rootDir, copyId, found),
    forget(copyId) {
      backups.records.removeIdentity(copyId);
      backups.records.removeLocator(copyId);
    },
  });
  await sweep(storage, run, {
    root: sessions.rootDir,
    ageMs: workAgeMs,
    mayGo: (uuid, found) =>
      !needed.work.has(uuid) &&
      !run.isWorkActive(uuid, known.sessions.get(uuid)?.fileId) &&
      workFolderMayGo(storage, known, path.join(sessions.rootDir, uuid), found),
    forget(uuid, { name }) {
      sessions.remove(uuid);
      run.onWorkRemoved(uuid);
      removeReclaimRecord(sessions.rootDir, uuid);
      if (name) storage.workFiles.forget(path.join(sessions.rootDir, uuid, name));
    },
  });
}

const isGenuineOrMissing = (root: string): boolean =>
  isGenuineEditFolder(root) || !lstatSync(root, { throwIfNoEntry: false });

interface Sweep {
  root: string;
  ageMs: number;
  mayGo(uuid: string, found: ReclaimCandidate): boolean;
  forget(uuid: string, found: ReclaimCandidate): void;
}

async function sweep(storage: EditStorage, run: Reclamation, { root, ageMs, mayGo, forget }: Sweep) {
  const olderThan = Date.now() - ageMs;
  for (const uuid of lstatSync(root, { throwIfNoEntry: false }) ? readdirSync(root) : []) {
    // The rest of the host has its turn between two folders.
    await breathe();
    if (!run.isCurrent()) return;
    try {
      if (storage.folders.isProtectedEditFolder(root, uuid)) continue;
      const found = inspectReclaimCandidate(root, uuid, olderThan);
      if (found && mayGo(uuid, found) && removeUnchangedEditFolder(root, uuid, olderThan, found))
        forget(uuid, found);
    } catch (error) {
      const { code = 'unknown' } = error as NodeJS.ErrnoException;
      if (code !== 'ENOENT') run.onError(code);
    }
  }
}

/** Only a copy that is as it came from the cloud, and that no editor has any more. */
function workFolderMayGo(
  { workFiles }: EditStorage,
  { sessions, backups }: KnownCopies,
  folder: string,
  { file, name }: ReclaimCandidate,
): boolean {
  const uuid = path.basename(folder);
  const session = sessions.get(uuid);
  if (!file || !name) return !session;
  const version = fileVersionOf(file);
  if (!session) {
    const left = readReclaimRecord(path.dirname(folder), uuid);
    return left?.name === name && sameFileVersion(left.version, version);
  }
  return (
    session.localName === name &&
    sameFileVersion(session.version, version) &&
    sameFileVersion(workFiles.confirmedDownloadedVersion(path.join(folder, name)), version) &&
    !backups.pending.has(fileKeyOf(session.fileId))
  );
}
