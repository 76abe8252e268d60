import type { NativeEditChange } from '../../../common/nativeOpen';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';

const log = createLogger('NativeEdit');

/** The saved edits as the host keeps them. */
export class EditSnapshots {
  constructor(private readonly host: PlatformAdapter['nativeOpen']) {}

  async listPending(): Promise<NativeEditChange[]> {
    return this.host.listPendingBackups();
  }

  async canUpload(copyId: string): Promise<boolean> {
    return this.host.canUploadCopy(copyId);
  }

  /** Whether an edit is of another copy than this one, and can't be sent any more. Only the host's word counts. */
  async isOfLostCopy({ localCopyId }: { localCopyId?: string }, other: string | undefined): Promise<boolean> {
    if (!localCopyId || !other || localCopyId === other) return false;
    return this.canUpload(localCopyId).then(
      canUpload => !canUpload,
      () => false,
    );
  }

  /** Keeps the copy for its user, who finds it among the local ones. */
  async retain(copyId: string | undefined): Promise<boolean> {
    if (!copyId) return false;
    return this.host.retainPendingCopy(copyId).catch(() => false);
  }

  /** It is in the cloud, or a newer one is. */
  remove(backupPath: string): void {
    this.cleanup(backupPath);
  }

  /** It isn't sent, and stays on the disk. */
  release(backupPath: string): void {
    this.cleanup(backupPath, true);
  }

  private cleanup(backupPath: string, keep?: true): void {
    this.host
      .cleanupBackup(backupPath, keep)
      .catch(error => log.warn('[NativeEdit] cleanupBackup failed:', error));
  }
}
