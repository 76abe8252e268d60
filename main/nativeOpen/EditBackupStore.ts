import { randomUUID } from 'node:crypto';
import { lstatSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { EditTarget, NativeEditChange } from '../../common/nativeOpen';
import { createMainLogger } from '../log/logger';
import { copyWorkFile } from './copyWorkFile';
import type { EditFolderMarks } from './EditFolderMarks';
import type { EditSessionStore, EditStoreNeeds } from './EditSessionStore';
import { isCopyId, isPlainFileName, isSafeBaseName, sameEditName, snapshotName } from './editNames';
import { isGenuineEditFolder, isRealFolder, resolveEditFile } from './editPaths';
import { editTargetOf, isNativeEditTarget, sameOpenTarget } from './editTargets';
import type { FileVersion } from './fileVersion';
import { fileKeyOf, type PendingSnapshot, SnapshotRecords } from './SnapshotRecords';
import { Turns } from './Turns';

const log = createMainLogger('native-open:edit-backup');

export interface FrozenEdit {
  /** For the page that uploads it. */
  change: NativeEditChange;
  /** The work file when it was copied. */
  version: FileVersion;
  /** Of the snapshot, in lower-case hex. */
  sha1: string;
}

interface EditBackupNeeds extends EditStoreNeeds {
  sessions: EditSessionStore;
  folders: EditFolderMarks;
}

/** Makes snapshots of saved edits, and knows of each cloud file which one is to be uploaded. */
export class EditBackupStore {
  readonly records: SnapshotRecords;
  /** One freeze of a cloud file after another: the last save must win. */
  private readonly freezes = new Map<string, Turns>();
  /** Work copies whose retirement failed. */
  private readonly retiring = new Set<string>();

  constructor(
    readonly rootDir: string,
    readonly needs: EditBackupNeeds,
  ) {
    this.records = new SnapshotRecords(rootDir);
  }

  /**
   * Copies the work file as it is now. From here on this is the edit to upload, and the baseline of the work copy.
   * Throws when no whole copy can be had; the edit that was waiting before still waits then.
   */
  async freeze(workUuid: string, target: EditTarget): Promise<FrozenEdit> {
    if (!isSafeBaseName(target.fileName)) throw new Error('Invalid backup filename');
    if (!isNativeEditTarget(target)) throw new Error('Invalid backup target');
    const { folders, sessions } = this.needs;
    const turns = this.freezes.get(target.fileId) ?? new Turns();
    this.freezes.set(target.fileId, turns);
    const release = folders.markEditFolderInUse(path.join(sessions.rootDir, workUuid));
    return turns.take(() => this.makeSnapshot(workUuid, target)).finally(release);
  }

  /**
   * The work copy no longer goes to its cloud file: what was not uploaded of it stays for the person to find. False
   * when that can't be recorded. Then nothing of this copy is frozen or sent until a later try succeeds.
   */
  retireTarget(target: EditTarget, workUuid: string): boolean {
    const { sessions } = this.needs;
    try {
      const pending = this.records.pendingSnapshot(fileKeyOf(target.fileId));
      const locator = pending?.locator?.workUuid === workUuid ? pending.locator : undefined;
      const retained = locator ? pending?.copyId : this.releasedEditOf(workUuid);
      if (!sessions.retire(workUuid, target, retained)) {
        if (retained && locator) this.records.writeLocator(retained, { ...locator, retainedAt: Date.now() });
        else if (isRealFolder(path.join(sessions.rootDir, workUuid))) throw new Error('No edit session');
      }
      this.retiring.delete(workUuid);
      if (retained) this.dropPending(retained, true);
      return true;
    } catch (error) {
      log.error('[edit-backup] cannot retire pending snapshot:', error);
      this.retiring.add(workUuid);
      return false;
    }
  }

  /** Retires all other work copies of a cloud file. */
  retireOthers(fileId: string, workUuid: string): void {
    for (const { uuid, source, ...target } of this.needs.sessions.list()) {
      if (target.fileId === fileId && uuid !== workUuid && source === 'drive')
        this.retireTarget(target, uuid);
    }
  }

  needsRetirementRetry(workUuid: string): boolean {
    return this.retiring.has(workUuid);
  }

  /** What waits to be uploaded. */
  listPendingBackups(): NativeEditChange[] {
    return this.records.pendingKeys().flatMap(key => {
      const waiting = this.waitingOf(key);
      if (!waiting) return [];
      const { manifest, backupPath, copyId, locator } = waiting;
      return [{ ...editTargetOf(manifest), backupPath, ...(locator && { localCopyId: copyId }) }];
    });
  }

  hasPendingBackup(fileId: string, target?: EditTarget): boolean {
    const waiting = this.waitingOf(fileKeyOf(fileId));
    return waiting !== undefined && (!target || sameOpenTarget(waiting.manifest, target));
  }

  /**
   * The last save of this work copy was handed over, but its upload was given up: the copy is newer than the cloud,
   * though nothing waits. The next save has to send it, also when it changes nothing.
   */
  hasReleasedEdit(workUuid: string): boolean {
    return this.releasedEditOf(workUuid) !== undefined;
  }

  /** A page has done with a snapshot. With `keep` it was not uploaded, and stays. */
  async cleanup(backupPath: string, keep = false): Promise<void> {
    const copyId = this.copyIdOf(backupPath);
    const locator = this.records.readLocator(copyId);
    if (!copyId || (locator && this.retiring.has(locator.workUuid))) return;
    const folder = path.join(this.rootDir, copyId);
    try {
      const session = this.needs.sessions.read(locator?.workUuid);
      const isRetained = locator?.retainedAt !== undefined || session?.retainedBackupId === copyId;
      const goes = !keep && !isRetained;
      // The snapshot first: without its records it would stay for good, and count as an edit that was never sent.
      if (goes) await rm(folder, { recursive: true, force: true });
      this.dropPending(copyId, keep);
      if (goes) this.records.removeLocator(copyId);
      if (!keep || isRetained || !locator || !session || session.retiredAt) return;
      const releasedAt = Math.max(Date.now(), Math.ceil(lstatSync(backupPath).ctimeMs));
      this.records.writeLocator(copyId, { ...locator, releasedAt });
    } catch (error) {
      log.warn(`[edit-backup] cleanup failed: ${folder}, error=`, error);
    }
  }

  /** The cloud file to which a snapshot belongs. */
  getBackupFileId(backupPath: string): string | undefined {
    const copyId = this.copyIdOf(backupPath);
    if (!copyId) return undefined;
    const key = this.records.readIdentity(copyId);
    const known = this.records.readLocator(copyId) ?? (key ? this.records.readPending(key) : undefined);
    return known && sameEditName(snapshotName(known.fileName), path.basename(backupPath))
      ? known.fileId
      : undefined;
  }

  private async makeSnapshot(workUuid: string, target: EditTarget): Promise<FrozenEdit> {
    const { folders, sha1OfFile } = this.needs;
    const find = () => this.workFileOf(workUuid, target);
    await mkdir(this.rootDir, { recursive: true, mode: 0o700 });
    if (!isGenuineEditFolder(this.rootDir)) throw new Error('Invalid editBackup root');
    const copyId = randomUUID();
    const folder = path.join(this.rootDir, copyId);
    const backupPath = path.join(folder, snapshotName(target.fileName));
    const release = folders.markEditFolderInUse(folder);
    try {
      await mkdir(folder, { mode: 0o700 });
      const { version, sha1 } = await copyWorkFile(find, backupPath, sha1OfFile);
      if (!this.records.snapshotFile(copyId, target)) throw new Error('Invalid backup snapshot');
      this.recordSnapshot(copyId, workUuid, target, { baselineSha1: sha1, version });
      log.debug('[edit-backup] freeze done:', backupPath);
      return {
        change: { ...editTargetOf(target), backupPath, localCopyId: copyId },
        version,
        sha1,
      };
    } catch (error) {
      try {
        this.records.removeLocator(copyId);
        await rm(folder, { recursive: true, force: true });
      } catch (failure) {
        log.warn('[edit-backup] failed to remove incomplete backup:', failure);
      }
      throw error;
    } finally {
      release();
    }
  }

  /** It waits for upload now, unless its work copy was retired while it was made. */
  private recordSnapshot(
    copyId: string,
    workUuid: string,
    target: EditTarget,
    baseline: { baselineSha1: string; version: FileVersion },
  ): void {
    const { sessions } = this.needs;
    if (this.retiring.has(workUuid)) throw new Error('Edit retirement pending');
    const locator = { ...editTargetOf(target), workUuid };
    this.records.writeLocator(copyId, locator);
    const session = sessions.read(workUuid);
    if (session && !session.retiredAt) {
      const relativePath = `${copyId}/${snapshotName(target.fileName)}`;
      this.records.commitPending(copyId, { ...locator, relativePath });
      sessions.recordFrozenHash(workUuid, baseline.baselineSha1, copyId);
    } else if (!sessions.retire(workUuid, target, copyId, baseline)) {
      this.records.writeLocator(copyId, { ...locator, retainedAt: Date.now() });
    }
  }

  private workFileOf(workUuid: string, target: EditTarget): string | undefined {
    const { sessions } = this.needs;
    const session = sessions.read(workUuid);
    if (session?.source !== 'drive' || !sameOpenTarget(session, target) || this.retiring.has(workUuid))
      throw new Error('Invalid ordinary edit source');
    return resolveEditFile(sessions.rootDir, workUuid, session.localName);
  }

  /** Nothing that was retired waits. */
  private waitingOf(fileKey: string): PendingSnapshot | undefined {
    const pending = this.records.pendingSnapshot(fileKey);
    const isRetired =
      pending?.locator?.retainedAt !== undefined ||
      this.needs.sessions.read(pending?.manifest.workUuid)?.retiredAt !== undefined;
    return isRetired ? undefined : pending;
  }

  private releasedEditOf(workUuid: string): string | undefined {
    const copyId = this.needs.sessions.read(workUuid)?.frozenBackupId;
    const locator = this.records.readLocator(copyId);
    if (!copyId || !locator || !this.records.snapshotFile(copyId, locator)) return undefined;
    return this.records.pendingSnapshot(fileKeyOf(locator.fileId))?.copyId === copyId ? undefined : copyId;
  }

  /** With `keep` a snapshot that a newer one has replaced still tells of which file it was. */
  private dropPending(copyId: string, keep: boolean): void {
    const key = this.records.readIdentity(copyId);
    const isPending = key && this.records.readPending(key)?.relativePath.startsWith(`${copyId}/`);
    if (isPending) this.records.removePending(key);
    if (isPending || !keep) this.records.removeIdentity(copyId);
  }

  /** Only a path that is written as the store itself writes it names a snapshot. */
  private copyIdOf(backupPath: string): string | undefined {
    const copyId = path.basename(path.dirname(backupPath));
    const name = path.basename(backupPath);
    const isOurs =
      isCopyId(copyId) && isPlainFileName(name) && backupPath === path.join(this.rootDir, copyId, name);
    return isOurs && isGenuineEditFolder(this.rootDir) && isRealFolder(path.join(this.rootDir, copyId))
      ? copyId
      : undefined;
  }
}
