import { randomUUID } from 'node:crypto';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import type { NativeOpenStatus, NativeOpenTarget } from '../../common/nativeOpen';
import { createMainLogger } from '../log/logger';
import { flush } from '../storage/flush';
import type { DownloadService } from '../transfer/download/DownloadService';
import type { TransferMembership } from '../transfer/TransferMembership';
import type { AccountEdits, EditStorage } from './EditStorage';
import { fetchWorkFile } from './fetchWorkFile';
import { diskErrorCode, OpenFailure, statusWords } from './OpenFailure';
import { isSha1, snapshotName } from './records/editNames';
import { editTargetOf } from './records/editTargets';
import { fileVersionOf, probeFileStat } from './records/fileVersion';
import { writeReclaimRecord } from './records/reclaimRecords';
import { saveRecord } from './saveRecord';
import type { WorkCopy } from './WorkCopy';

const log = createMainLogger('native-open');

interface WorkCopyDownloadsNeeds {
  storage: EditStorage;
  edits: AccountEdits;
  engines: { getDownloadService(): DownloadService };
  membership: TransferMembership;
  onStatus(status: NativeOpenStatus): void;
}

/** Makes work copies of cloud files, each in a new folder: nobody ever writes into a copy that an editor may have. */
export class WorkCopyDownloads {
  constructor(private readonly needs: WorkCopyDownloadsNeeds) {}

  /** The copy is the one that counts for its cloud file when it is answered. Otherwise nothing is left of it. */
  async downloadFile(target: NativeOpenTarget, signal: AbortSignal): Promise<WorkCopy> {
    const { storage, edits } = this.needs;
    const { fileId, fileName } = target;
    const uuid = randomUUID();
    const folder = path.join(edits.sessions.rootDir, uuid);
    const release = storage.folders.markEditFolderInUse(folder);
    try {
      await mkdir(folder, { recursive: true, mode: 0o700 }).catch(error => {
        log.error('[native-open] mkdir savePath failed:', error);
        throw new OpenFailure(statusWords('open/no-folder'), diskErrorCode(error, 'download'));
      });
      const localPath = await fetchWorkFile(target, folder, { ...this.needs, signal });
      // After a power cut a copy that lost its content would pass for an edit, and replace the file in the cloud.
      await flush(localPath);
      const copy: WorkCopy = { ...editTargetOf(target), uuid, localPath };
      const stat = await probeFileStat(localPath);
      const version = stat ? fileVersionOf(stat) : undefined;
      const baselineSha1 = isSha1(target.fileSha1) ? target.fileSha1 : await storage.sha1OfFile(localPath);
      signal.throwIfAborted();
      saveRecord(edits.sessions, copy, version, { baselineSha1, cloudVersion: target.fileVersion });
      edits.backups.retireOthers(fileId, uuid);
      log.info(`[native-open] download done: fileId=${fileId}, localPath=${localPath}`);
      return copy;
    } catch (error) {
      await this.discard(uuid, fileName);
      throw error;
    } finally {
      release();
    }
  }

  private async discard(uuid: string, fileName: string): Promise<void> {
    const { sessions } = this.needs.edits;
    try {
      sessions.remove(uuid);
      await rm(path.join(sessions.rootDir, uuid), { recursive: true, force: true });
    } catch (error) {
      log.error('[native-open] cleanupSession failed:', error);
      writeReclaimRecord(sessions.rootDir, uuid, snapshotName(fileName));
    }
  }
}
