import path from 'node:path';
import type { NativeEditChange, NativeOpenStatus } from '../../common/nativeOpen';
import { TransferErrorCode } from '../../common/transferErrorCode';
import { createMainLogger } from '../log/logger';
import type { AccountEdits, EditStorage } from './EditStorage';
import { statusWords } from './OpenFailure';
import type { FileWatcher } from './programs/FileWatcher';
import { systemApp } from './programs/OpenHelper';
import { SavedEdits } from './SavedEdits';
import type { OpenCopy, WorkCopy } from './WorkCopy';

const log = createMainLogger('native-open');

interface FollowedCopiesNeeds {
  storage: EditStorage;
  edits: AccountEdits;
  fileWatcher: FileWatcher;
  isInactiveCopy(uuid: string): boolean;
  /** Somebody has deleted, renamed or moved the work file. */
  onFileGone(fileId: string): void;
  /** Somebody has saved in a retired copy. Never fails. */
  onOutdatedSaved(copy: WorkCopy): Promise<void>;
  onStatus(status: NativeOpenStatus): void;
  onFileChanged(change: NativeEditChange): void;
}

/** The work copies that editors may have, one of each cloud file: what is saved in them is handed over. */
export class FollowedCopies {
  private readonly byFileId = new Map<string, OpenCopy>();
  private readonly savedEdits: SavedEdits;

  constructor(private readonly needs: FollowedCopiesNeeds) {
    this.savedEdits = new SavedEdits(needs);
  }

  get(fileId: string): WorkCopy | undefined {
    return this.byFileId.get(fileId)?.copy;
  }

  /** An edit is still being handed over. */
  isBusy(fileId: string): boolean {
    return this.savedEdits.isBusy(fileId);
  }

  /** Hands over each save from now on, and what was saved since the last one was sent. The copy used last comes last. */
  follow(copies: WorkCopy[], appName: string): void {
    const watches = copies.map(copy => {
      const { fileId } = copy;
      this.unfollow(fileId);
      const open: OpenCopy = { copy, isOver: false };
      this.byFileId.set(fileId, open);
      return {
        ...this.watchedFile(copy),
        appName,
        onChanged: () => this.savedEdits.queueFileChanged(open),
        onClosed: () => this.byFileId.delete(fileId),
        onFileGone: () => this.handleFileGone(copy),
      };
    });
    this.needs.fileWatcher.addWatches(watches);
  }

  /** Hands over whatever was saved up to now, in these files or in all. */
  async settle(fileIds?: ReadonlySet<string>): Promise<void> {
    await this.needs.fileWatcher.reportNow(fileIds);
    await this.savedEdits.settle(fileIds);
  }

  /** Its editor gets it once more. */
  noteUse({ localPath }: WorkCopy): void {
    this.needs.fileWatcher.noteUse(path.dirname(localPath));
  }

  /** Watches retired copies, which editors may still have. The copy used last comes last. */
  followOutdated(copies: WorkCopy[]): void {
    const { fileWatcher, onOutdatedSaved } = this.needs;
    const watches = copies.map(copy => ({
      ...this.watchedFile(copy),
      appName: systemApp,
      onChanged: () => void onOutdatedSaved(copy),
      onClosed() {},
      onFileGone() {},
    }));
    fileWatcher.addWatches(watches);
  }

  /** False when nobody followed it. */
  unfollow(fileId: string): boolean {
    const open = this.byFileId.get(fileId);
    if (!open) return false;
    open.isOver = true;
    this.byFileId.delete(fileId);
    this.needs.fileWatcher.removeWatch(path.dirname(open.copy.localPath));
    return true;
  }

  dispose(): void {
    for (const fileId of this.byFileId.keys()) this.unfollow(fileId);
    this.needs.fileWatcher.dispose();
  }

  private watchedFile({ fileId, uuid, localPath }: WorkCopy) {
    const { edits, onStatus } = this.needs;
    const record = edits.sessions.read(uuid);
    return {
      fileId,
      parentDir: path.dirname(localPath),
      localPath,
      initialStat: (record?.kept ?? record)?.version ?? null,
      onFileBeside(file: string) {
        if (!edits.copies.beside.resolve(uuid, path.basename(file))) return;
        onStatus({
          fileId,
          fileName: path.basename(file),
          status: 'error',
          ...statusWords('edit/other-name'),
        });
      },
    };
  }

  private handleFileGone({ fileId, fileName, uuid }: WorkCopy): void {
    log.info(`[native-open] file gone: fileId=${fileId}`);
    this.byFileId.delete(fileId);
    this.needs.onFileGone(fileId);
    if (this.needs.isInactiveCopy(uuid)) return;
    this.needs.onStatus({
      fileId,
      fileName,
      status: 'error',
      ...statusWords('edit/target-changed'),
      errorCode: TransferErrorCode.SOURCE_MISSING,
    });
  }
}
