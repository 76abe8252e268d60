import { randomUUID } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { EditTarget, NativeEditChange } from '../../../common/nativeOpen';
import { OneByOne } from '../../../common/OneByOne';
import { createMainLogger } from '../../log/logger';
import type { EditFolderMarks } from '../records/EditFolderMarks';
import type { Baseline, EditSessionStore, EditStoreNeeds } from '../records/EditSessionStore';
import { isSafeBaseName, snapshotName } from '../records/editNames';
import { isGenuineEditFolder, resolveEditFile } from '../records/editPaths';
import { editTargetOf, isNativeEditTarget, sameOpenTarget } from '../records/editTargets';
import type { FileVersion } from '../records/fileVersion';
import type { SnapshotRecords } from '../records/SnapshotRecords';
import { copyWorkFile } from './copyWorkFile';

const log = createMainLogger('native-open:edit-backup');

export interface FrozenEdit {
  /** For the page that uploads it. */
  change: NativeEditChange;
  /** The work file when it was copied. */
  version: FileVersion;
  /** Of the snapshot, in lower-case hex. */
  sha1: string;
}

export interface FreezerNeeds extends EditStoreNeeds {
  sessions: EditSessionStore;
  folders: EditFolderMarks;
}

/** Makes snapshots of what editors have saved. */
export class EditFreezer {
  /** One after another for a cloud file: the last save must win. */
  private readonly freezes = new Map<string, OneByOne>();

  constructor(
    private readonly rootDir: string,
    private readonly needs: FreezerNeeds & {
      records: SnapshotRecords;
      /** Nothing of this work copy may be sent, though its record doesn't say so yet. */
      isRetiring(workUuid: string): boolean;
    },
  ) {}

  /**
   * Copies the work file as it is now. From here on this is the edit to upload, and the baseline of the work copy.
   * Throws when no whole copy can be had; the edit that was waiting before still waits then.
   */
  async freeze(workUuid: string, target: EditTarget): Promise<FrozenEdit> {
    if (!isSafeBaseName(target.fileName)) throw new Error('Invalid backup filename');
    if (!isNativeEditTarget(target)) throw new Error('Invalid backup target');
    const { folders, sessions } = this.needs;
    const turns = this.freezes.get(target.fileId) ?? new OneByOne();
    this.freezes.set(target.fileId, turns);
    const release = folders.markEditFolderInUse(path.join(sessions.rootDir, workUuid));
    return turns.take(() => this.makeSnapshot(workUuid, target)).finally(release);
  }

  private async makeSnapshot(workUuid: string, target: EditTarget): Promise<FrozenEdit> {
    const { folders, records, sha1OfFile } = this.needs;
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
      if (!records.snapshotFile(copyId, target)) throw new Error('Invalid backup snapshot');
      this.recordSnapshot(copyId, workUuid, target, { baselineSha1: sha1, version });
      log.debug('[edit-backup] freeze done:', backupPath);
      return {
        change: { ...editTargetOf(target), backupPath, localCopyId: copyId },
        version,
        sha1,
      };
    } catch (error) {
      try {
        records.removeLocator(copyId);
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
  private recordSnapshot(copyId: string, workUuid: string, target: EditTarget, baseline: Baseline): void {
    const { sessions, records, isRetiring } = this.needs;
    if (isRetiring(workUuid)) throw new Error('Edit retirement pending');
    const locator = { ...editTargetOf(target), workUuid };
    records.writeLocator(copyId, locator);
    const session = sessions.read(workUuid);
    if (session && !session.retiredAt) {
      const relativePath = `${copyId}/${snapshotName(target.fileName)}`;
      records.commitPending(copyId, { ...locator, relativePath });
      sessions.recordFrozen(workUuid, baseline, copyId);
    } else if (!sessions.retire(workUuid, target, copyId, baseline)) {
      records.writeLocator(copyId, { ...locator, retainedAt: Date.now() });
    }
  }

  private workFileOf(workUuid: string, target: EditTarget): string | undefined {
    const { sessions, isRetiring } = this.needs;
    const session = sessions.read(workUuid);
    if (session?.source !== 'drive' || !sameOpenTarget(session, target) || isRetiring(workUuid))
      throw new Error('Invalid ordinary edit source');
    return resolveEditFile(sessions.rootDir, workUuid, session.localName);
  }
}
