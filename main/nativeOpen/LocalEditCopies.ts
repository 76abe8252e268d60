import type { EditTarget, RetainedEditCopy } from '../../common/nativeOpen';
import type { EditBackupStore } from './EditBackupStore';

/** What pages may ask of the copies on this machine. */
export class LocalEditCopies {
  constructor(readonly backups: EditBackupStore) {}

  /** Newest first. */
  async listRetainedCopies(): Promise<RetainedEditCopy[]> {
    throw new Error('Not built yet');
  }

  /** The file to show, if it may be shown. */
  async resolveRetainedCopy(_id: string): Promise<string | undefined> {
    throw new Error('Not built yet');
  }

  isRevealablePath(_file: string): boolean {
    throw new Error('Not built yet');
  }

  canUploadCopy(_copyId: string, _mayUpload: (fileId: string) => boolean): boolean {
    throw new Error('Not built yet');
  }

  async retainPendingCopy(_copyId: string, _owns: (fileId: string) => boolean): Promise<boolean> {
    throw new Error('Not built yet');
  }

  resolveTaskCopy(_copyId: string, _target: EditTarget, _latestId?: string): string | undefined {
    throw new Error('Not built yet');
  }
}
