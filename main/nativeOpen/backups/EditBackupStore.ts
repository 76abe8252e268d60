import { lstatSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { EditTarget, FileBeside, NativeEditChange } from '../../../common/nativeOpen';
import { createMainLogger } from '../../log/logger';
import { isCopyId, isPlainFileName, sameEditName, snapshotName } from '../records/editNames';
import { isGenuineEditFolder, isRealFolder } from '../records/editPaths';
import { editTargetOf } from '../records/editTargets';
import { fileKeyOf, type PendingSnapshot, SnapshotRecords } from '../records/SnapshotRecords';
import { EditFreezer, type FreezerNeeds, type FrozenEdit } from './EditFreezer';

const log = createMainLogger('native-open:edit-backup');

/**
 * Keeps snapshots of saved edits, and knows of each cloud file which one is to be uploaded.
 *
 * A work copy is in the first of these states that fits. "Session" is its record in `.sessions` (`EditSessionStore`); the
 * other records are those of its snapshots (`SnapshotRecords`).
 *
 * | state    | which record says so                                    | who sends what was saved last                    |
 * | -------- | ------------------------------------------------------- | ------------------------------------------------ |
 * | retired  | session: `retiredAt`; `retainedBackupId` names the      | nobody: the transfer page lists it. The next     |
 * |          | snapshot that it keeps                                  | save is tried again (`sendAgain`), unless the    |
 * |          |                                                         | document has been opened in a new place since;   |
 * |          |                                                         | so is this one by 重试 in its row (`resume`)     |
 * | unsent   | session: the work file isn't the `version` there, and   | `SavedEdits` makes it pending, after a start     |
 * |          | hasn't the content of `baselineSha1`                    | `recoverUnsentEdits`                             |
 * | pending  | `.pending` names its snapshot                           | the page (`NativeEditBackupUploader`)            |
 * | released | session: `frozenBackupId` names a snapshot that is left | the next save, or 重试 in the row of its upload, |
 * |          | though it isn't pending                                 | which was given up                               |
 * | current  | none                                                    | nobody: the cloud has it                         |
 *
 * Where the disk refuses to note a retirement, only `retiring` knows of it, and nobody sends the copy. "Outdated" and
 * "inactive" mean both: retired, or about to be.
 */
export class EditBackupStore {
  readonly records: SnapshotRecords;
  private readonly freezer: EditFreezer;
  /** Work copies whose retirement couldn't be written down yet. */
  private readonly retiring = new Set<string>();

  constructor(
    readonly rootDir: string,
    readonly needs: FreezerNeeds,
  ) {
    this.records = new SnapshotRecords(rootDir);
    const isRetiring = (workUuid: string) => this.retiring.has(workUuid);
    this.freezer = new EditFreezer(rootDir, { ...needs, records: this.records, isRetiring });
  }

  /** What an editor has saved waits for upload from now on, in place of the save before it. */
  freeze(workUuid: string, target: EditTarget): Promise<FrozenEdit> {
    return this.freezer.freeze(workUuid, target);
  }

  /**
   * The work copy of this snapshot belongs to another cloud file of the folder from now on. What was saved last waits for
   * upload there. `tell` says so in the same turn, also when it fails and the copy goes back: a save that is being frozen
   * must not bring the former file back.
   */
  async moveTo(
    copyId: string,
    file: FileBeside,
    tell: (target: EditTarget) => void,
  ): Promise<NativeEditChange> {
    const locator = this.records.readLocator(copyId);
    if (!locator) throw new Error('No edit snapshot');
    const { workUuid, fileId: formerFileId } = locator;
    const { fileId, fileName } = file;
    const target = { ...editTargetOf(locator), fileId, fileName };
    const goBack = this.needs.sessions.moveTo(workUuid, file);
    tell(target);
    try {
      return { ...(await this.freeze(workUuid, target)).change, formerFileId };
    } catch (error) {
      goBack();
      tell(editTargetOf(locator));
      throw error;
    }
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

  /** Takes the retirement of a copy back: the snapshot that it keeps waits for upload again. */
  resume(copyId: string, workUuid: string): NativeEditChange {
    const locator = this.records.readLocator(copyId);
    const backupPath = locator && this.records.snapshotFile(copyId, locator);
    if (!backupPath) throw new Error('No edit snapshot');
    const relativePath = `${copyId}/${path.basename(backupPath)}`;
    this.records.commitPending(copyId, { ...locator, relativePath });
    this.needs.sessions.resume(workUuid);
    return { ...editTargetOf(locator), backupPath, localCopyId: copyId };
  }

  /** Retires all other work copies of a cloud file. */
  retireOthers(fileId: string, workUuid: string): void {
    for (const { uuid, source, ...target } of this.needs.sessions.listOf(fileId))
      if (uuid !== workUuid && source === 'drive') this.retireTarget(target, uuid);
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

  hasPendingBackup(fileId: string): boolean {
    return this.waitingOf(fileKeyOf(fileId)) !== undefined;
  }

  /**
   * The last save of this work copy was handed over, but its upload was given up: the copy is newer than the cloud,
   * though nothing waits. The next save has to send it, also when it changes nothing.
   */
  hasReleasedEdit(workUuid: string): boolean {
    return this.releasedEditOf(workUuid) !== undefined;
  }

  /** The snapshot of that save. */
  releasedEditOf(workUuid: string): string | undefined {
    const copyId = this.needs.sessions.read(workUuid)?.frozenBackupId;
    const locator = this.records.readLocator(copyId);
    if (!copyId || !locator || !this.records.snapshotFile(copyId, locator)) return undefined;
    return this.records.pendingSnapshot(fileKeyOf(locator.fileId))?.copyId === copyId ? undefined : copyId;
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

  /** Nothing that was retired waits. */
  private waitingOf(fileKey: string): PendingSnapshot | undefined {
    const pending = this.records.pendingSnapshot(fileKey);
    const isRetired =
      pending?.locator?.retainedAt !== undefined ||
      this.needs.sessions.read(pending?.manifest.workUuid)?.retiredAt !== undefined;
    return isRetired ? undefined : pending;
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
