import path from 'node:path';
import { OneByOne } from '../../common/OneByOne';
import type { HashThreads } from '../../engine';
import { EditBackupStore } from './backups/EditBackupStore';
import { LocalEditCopies } from './backups/LocalEditCopies';
import { removeDownloadParts } from './reclaim/removeDownloadParts';
import { EditFolderMarks } from './records/EditFolderMarks';
import { EditSessionStore } from './records/EditSessionStore';
import { accountFolderHash } from './records/editReferences';
import { ObservedTransferLists } from './records/ObservedTransferLists';

export interface AccountEdits {
  sessions: EditSessionStore;
  backups: EditBackupStore;
  copies: LocalEditCopies;
  /** Recoveries of unsent edits, one after another. */
  recoveries: OneByOne;
}

/** The edited copies on this machine. What it answers for an account stays the same while the host runs. */
export class EditStorage {
  readonly folders = new EditFolderMarks();
  readonly transferLists = new ObservedTransferLists();
  private readonly accounts = new Map<string, AccountEdits>();

  constructor(
    private readonly userData: string,
    private readonly threads: Pick<HashThreads, 'hashFile'>,
  ) {}

  /** In lower-case hex, and off the event loop. */
  readonly sha1OfFile = async (file: string): Promise<string> => (await this.threads.hashFile(file)).sha1;

  of(uid: string): AccountEdits {
    const known = this.accounts.get(uid);
    if (known) return known;
    const { folders, sha1OfFile } = this;
    const account = accountFolderHash(uid);
    const sessions = new EditSessionStore(path.join(this.userData, 'edit', account), { sha1OfFile });
    // Only now: later, such parts may belong to downloads that run.
    removeDownloadParts(sessions);
    const backups = new EditBackupStore(path.join(this.userData, 'editBackup', account), {
      sessions,
      folders,
      sha1OfFile,
    });
    const made = { sessions, backups, copies: new LocalEditCopies(backups), recoveries: new OneByOne() };
    this.accounts.set(uid, made);
    return made;
  }
}
