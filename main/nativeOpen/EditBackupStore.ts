import type { EditTarget, NativeEditChange } from '../../common/nativeOpen';
import type { EditFolderMarks } from './EditFolderMarks';
import type { EditSessionStore, EditStoreNeeds } from './EditSessionStore';
import type { FileVersion } from './fileVersion';

export interface FrozenEdit {
  /** For the page that uploads it. */
  change: NativeEditChange;
  /** The work file when it was copied. */
  version: FileVersion;
}

interface EditBackupNeeds extends EditStoreNeeds {
  sessions: EditSessionStore;
  folders: EditFolderMarks;
}

/** Makes snapshots of saved edits, and knows of each cloud file which one is to be uploaded. */
export class EditBackupStore {
  constructor(
    readonly rootDir: string,
    readonly needs: EditBackupNeeds,
  ) {}

  /**
   * Copies the work file as it is now. From here on this is the edit to upload, and the baseline of the work copy.
   * Throws when no whole copy can be had; the edit that was waiting before still waits then.
   */
  async freeze(_workUuid: string, _target: EditTarget): Promise<FrozenEdit> {
    throw new Error('Not built yet');
  }

  /**
   * The work copy no longer goes to its cloud file: what was not uploaded of it stays for the person to find. False
   * when that can't be recorded. Then nothing of this copy is frozen or sent until a later try succeeds.
   */
  async retireTarget(_target: EditTarget, _workUuid: string): Promise<boolean> {
    throw new Error('Not built yet');
  }

  /** Retires all other work copies of a cloud file. */
  async retireOthers(_fileId: string, _workUuid: string): Promise<void> {
    throw new Error('Not built yet');
  }

  needsRetirementRetry(_workUuid: string): boolean {
    throw new Error('Not built yet');
  }

  /** What waits to be uploaded. */
  listPendingBackups(): NativeEditChange[] {
    throw new Error('Not built yet');
  }

  hasPendingBackup(_fileId: string, _target?: EditTarget): boolean {
    throw new Error('Not built yet');
  }

  /**
   * The last save of this work copy was handed over, but its upload was given up: the copy is newer than the cloud,
   * though nothing waits. The next save has to send it, also when it changes nothing.
   */
  async hasReleasedEdit(_workUuid: string): Promise<boolean> {
    throw new Error('Not built yet');
  }

  /** A page has done with a snapshot. With `keep` it was not uploaded, and stays. */
  async cleanup(_backupPath: string, _keep?: boolean): Promise<void> {
    throw new Error('Not built yet');
  }

  getBackupFileId(_backupPath: string): string | undefined {
    throw new Error('Not built yet');
  }
}
