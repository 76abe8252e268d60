import { statSync } from 'node:fs';
import path from 'node:path';
import type {
  EditTarget,
  FileBeside,
  NativeEditChange,
  NativeOpenStatus,
  NativeOpenTarget,
  PlacedItem,
} from '../../common/nativeOpen';
import { TransferErrorCode } from '../../common/transferErrorCode';
import { createMainLogger } from '../log/logger';
import type { DownloadService } from '../transfer/download/DownloadService';
import type { TransferMembership } from '../transfer/TransferMembership';
import type { AccountEdits, EditStorage } from './EditStorage';
import { FollowedCopies } from './FollowedCopies';
import { failedOpening } from './failedOpening';
import { OpenFailure, statusWords } from './OpenFailure';
import type { FileWatcher } from './programs/FileWatcher';
import { NoProgram, type OpenHelper, systemApp } from './programs/OpenHelper';
import { byLastUse } from './records/byLastUse';
import type { EditSession } from './records/EditSessionStore';
import { placedTarget, sameOpenTarget } from './records/editTargets';
import { probeFileStat } from './records/fileVersion';
import { saveRecord } from './saveRecord';
import type { WorkCopy } from './WorkCopy';
import { WorkCopyDownloads } from './WorkCopyDownloads';

const log = createMainLogger('native-open');

interface ManagerNeeds {
  storage: EditStorage;
  edits: AccountEdits;
  engines: { getDownloadService(): DownloadService };
  membership: TransferMembership;
  openHelper: OpenHelper;
  fileWatcher: FileWatcher;
  onStatus(status: NativeOpenStatus): void;
  onFileChanged(change: NativeEditChange): void;
}

/** A file on its way to its editor. */
interface Opening {
  /** Goes along when this client renames or moves the file. */
  target: NativeOpenTarget;
  stop: AbortController;
  /** The editor was called: nobody takes the file from it any more. */
  isHandedOver: boolean;
  /** An older copy was followed before, and has to be again when no newer one comes. */
  hasLeftCopy: boolean;
  /** For whoever asks for the same file meanwhile. */
  end?: Promise<void>;
}

/** Opens cloud files of one account in local applications, and has what is saved there handed over for upload. */
export class NativeOpenManager {
  // Both by the cloud file's id.
  private readonly openingMap = new Map<string, Opening>();
  private readonly workCopies = new Map<string, WorkCopy>();
  private readonly followed: FollowedCopies;
  private readonly downloads: WorkCopyDownloads;
  private isDisposed = false;

  constructor(private readonly needs: ManagerNeeds) {
    this.followed = new FollowedCopies({
      ...needs,
      isInactiveCopy: uuid => this.isInactiveCopy(uuid),
      onFileGone: fileId => this.workCopies.delete(fileId),
      onOutdatedSaved: copy => this.takeOutdatedSave(copy),
    });
    this.downloads = new WorkCopyDownloads(needs);
    const copies = needs.edits.sessions.list().map(copy => ({
      copy,
      changedAt: statSync(copy.localPath, { throwIfNoEntry: false })?.mtimeMs ?? 0,
    }));
    // Of two copies of a file the one changed last counts.
    for (const { copy } of copies.toSorted((a, b) => a.changedAt - b.changedAt))
      this.workCopies.set(copy.fileId, copy);
    // Editors may still have them since the last run.
    const { rootDir } = needs.edits.sessions;
    this.followed.followOutdated(byLastUse(rootDir, needs.edits.sessions.listOutdated()).toReversed());
  }

  /**
   * Ends when an editor has the file, or when nothing more comes of it. How it went is told by the status; it fails only
   * when no program takes the file.
   */
  async startOpen(target: NativeOpenTarget): Promise<void> {
    const { fileId } = target;
    const before = this.openingMap.get(fileId);
    if (before && !before.stop.signal.aborted && sameOpenTarget(before.target, target)) {
      log.info(`[native-open] startOpen skipped (already opening): fileId=${fileId}`);
      return before.end;
    }
    before?.stop.abort();
    const hasLeftCopy = before?.hasLeftCopy ?? false;
    const opening: Opening = { target, stop: new AbortController(), isHandedOver: false, hasLeftCopy };
    this.openingMap.set(fileId, opening);
    opening.end = this.open(opening);
    return opening.end;
  }

  /** An editor that has the file keeps it, and its saves are still handed over. */
  cancelOpen(fileId: string): void {
    const opening = this.openingMap.get(fileId);
    if (opening && !opening.isHandedOver) {
      opening.stop.abort();
      log.info(`[native-open] cancelOpen done: fileId=${fileId}`);
    } else if (opening || this.followed.get(fileId)) {
      log.info(`[native-open] cancelOpen after handing to editor, keep watching: fileId=${fileId}`);
    } else {
      log.info(`[native-open] cancelOpen skipped (not in openingMap): fileId=${fileId}`);
      return;
    }
    this.needs.onStatus({ fileId, fileName: opening?.target.fileName, status: 'cancelled' });
  }

  /** After a start: editors may still have files of the last run. Answers how many are followed again. */
  restoreActiveWatches(): number {
    const { sessions } = this.needs.edits;
    const copies = sessions
      .list()
      .filter(({ uuid, fileId }) => !this.isInactiveCopy(uuid) && !this.hasSession(fileId));
    const newest = new Map<string, EditSession>();
    for (const copy of byLastUse(sessions.rootDir, copies))
      if (!newest.has(copy.fileId)) newest.set(copy.fileId, copy);
    const restored = [...newest.values()].toReversed();
    for (const copy of restored) this.workCopies.set(copy.fileId, copy);
    this.followed.follow(restored, systemApp);
    if (restored.length)
      log.info(`[native-open] restored ${restored.length} active edit file watcher(s) after restart`);
    return restored.length;
  }

  /**
   * This client has renamed or moved these: their work copies go to the new place from now on. An edit that waits is frozen
   * anew, since a snapshot has the file's name. Where that fails, the edit stays among the local copies. A save that didn't
   * find the file in its old place, before this client knew of the new one, is sent after all.
   */
  async followItems(items: readonly PlacedItem[]): Promise<void> {
    const { edits, onFileChanged } = this.needs;
    for (const { target } of this.openingMap.values()) Object.assign(target, placedTarget(target, items));
    for (const session of [...edits.sessions.list(), ...this.cutOffCopies()]) {
      const { uuid, fileId, localPath, source, retiredAt, retainedBackupId } = session;
      const target = placedTarget(session, items);
      if (!target || source !== 'drive' || (!retiredAt && sameOpenTarget(session, target))) continue;
      const waiting = edits.backups.listPendingBackups().find(edit => edit.fileId === fileId);
      try {
        if (retiredAt) edits.sessions.resume(uuid);
        saveRecord(edits.sessions, { ...target, uuid, localPath });
        for (const copy of [this.workCopies.get(fileId), this.followed.get(fileId)])
          if (copy?.uuid === uuid) Object.assign(copy, target);
        if (!waiting && !retiredAt) continue;
        const { change } = await edits.backups.freeze(uuid, target);
        onFileChanged({ ...change, formerCopyId: retainedBackupId ?? waiting?.localCopyId });
      } catch (error) {
        log.error(`[native-open] cannot follow file: fileId=${fileId}`, error);
        if (waiting) await edits.backups.cleanup(waiting.backupPath, true);
      }
    }
  }

  /** A save that stayed here is sent like a new one: its document is back in its place. */
  resumeSave(copyId: string): void {
    const { sessions, backups } = this.needs.edits;
    const copy = sessions.listOutdated().find(({ retainedBackupId }) => retainedBackupId === copyId);
    if (!copy || this.openingMap.has(copy.fileId)) return;
    if (sessions.listOf(copy.fileId).length) {
      this.sendAgain(copy);
      return;
    }
    if (backups.hasPendingBackup(copy.fileId)) return; // of a copy whose file has gone
    const change = backups.resume(copyId, copy.uuid);
    this.workCopies.set(copy.fileId, copy);
    this.followAgain(copy.fileId);
    this.needs.onFileChanged(change);
  }

  /** Others have saved in the cloud file: its work copy goes on in one of its own. */
  async goOnBeside(copyId: string, file: FileBeside): Promise<void> {
    const { edits, onFileChanged } = this.needs;
    const { workUuid, fileId = '' } = edits.backups.records.readLocator(copyId) ?? {};
    let holder = fileId;
    const own = (copy?: WorkCopy) => (copy?.uuid === workUuid ? copy : undefined);
    const [known, followed] = [own(this.workCopies.get(fileId)), own(this.followed.get(fileId))];
    const tell = (target: EditTarget) => {
      for (const copy of [known, followed]) if (copy) Object.assign(copy, target);
      if (known) {
        this.workCopies.delete(holder);
        this.workCopies.set(target.fileId, known);
      }
      if (followed && this.followed.unfollow(holder)) this.followAgain(target.fileId);
      holder = target.fileId;
    };
    onFileChanged(await edits.backups.moveTo(copyId, file, tell));
  }

  /** Pages have heard of whatever was saved up to now when this ends, in these files or in all. */
  settleSaves(fileIds?: ReadonlySet<string>): Promise<void> {
    return this.followed.settle(fileIds);
  }

  hasActiveEdit(fileId: string): boolean {
    const copy = this.workCopies.get(fileId);
    const isInRetirement = copy !== undefined && this.isInactiveCopy(copy.uuid);
    return this.hasSession(fileId) || this.followed.isBusy(fileId) || isInRetirement;
  }

  /** On its way to an editor, or from there to a page. */
  isMoving(fileId: string): boolean {
    return this.openingMap.has(fileId) || this.followed.isBusy(fileId);
  }

  forgetReclaimedWorkDirectory(uuid: string): void {
    for (const [fileId, copy] of this.workCopies) {
      if (copy.uuid !== uuid) continue;
      this.followed.unfollow(fileId);
      this.workCopies.delete(fileId);
    }
  }

  /** Editors keep their files. What they save from now on is found at the account's next start. */
  dispose(): void {
    this.isDisposed = true;
    for (const { stop } of this.openingMap.values()) stop.abort();
    this.followed.dispose();
    this.openingMap.clear();
    this.workCopies.clear();
  }

  /** Retired copies whose last save didn't find its cloud file, and which no newer copies have replaced. */
  private cutOffCopies(): EditSession[] {
    return this.needs.edits.sessions.listRetired().flatMap(record => {
      const copy = this.workCopies.get(record.fileId);
      return copy?.uuid === record.uuid ? [{ ...record, localPath: copy.localPath }] : [];
    });
  }

  private hasSession(fileId: string): boolean {
    return this.openingMap.has(fileId) || this.followed.get(fileId) !== undefined;
  }

  /** Another copy has taken its place, or is about to: nothing of it may be sent. */
  private isInactiveCopy(uuid: string): boolean {
    const { sessions, backups } = this.needs.edits;
    return backups.needsRetirementRetry(uuid) || sessions.read(uuid)?.retiredAt !== undefined;
  }

  private async open(opening: Opening): Promise<void> {
    const { fileId, fileName } = opening.target;
    try {
      const copy = (await this.findCurrentCopy(opening)) ?? (await this.downloadFile(opening));
      await this.openFile(opening, copy);
    } catch (error) {
      if (opening.stop.signal.aborted) return;
      const failure = failedOpening(error);
      if (failure.status === 'error')
        log.error(`[native-open] openFile failed: fileId=${fileId}, error=${(error as Error).message}`);
      this.needs.onStatus({ fileId, fileName, ...failure });
      if (error instanceof NoProgram) throw error;
    } finally {
      if (this.openingMap.get(fileId) === opening) {
        this.openingMap.delete(fileId);
        if (opening.hasLeftCopy) this.followAgain(fileId);
      }
    }
  }

  /** The copy that is here already, unless the cloud has something newer. */
  private async findCurrentCopy({ target, stop }: Opening): Promise<WorkCopy | undefined> {
    const { storage, edits } = this.needs;
    const copy = this.workCopies.get(target.fileId);
    if (!copy) return undefined;
    if (!sameOpenTarget(copy, target) || this.isInactiveCopy(copy.uuid)) {
      this.retireWorkCopy(copy);
      return undefined;
    }
    const release = storage.folders.markEditFolderInUse(path.dirname(copy.localPath));
    const needsDownload = await this.checkNeedDownload(copy, target).finally(release);
    stop.signal.throwIfAborted();
    if (needsDownload) return undefined;
    log.info(`[native-open] startOpen cache hit: fileId=${copy.fileId}, localPath=${copy.localPath}`);
    if (!copy.ppdirKey && target.ppdirKey) {
      copy.ppdirKey = target.ppdirKey;
      saveRecord(edits.sessions, copy);
    }
    return copy;
  }

  private async checkNeedDownload(
    copy: WorkCopy,
    { fileSha1, fileVersion }: NativeOpenTarget,
  ): Promise<boolean> {
    const { fileId, uuid, localPath } = copy;
    const { storage, edits } = this.needs;
    const { sessions, backups } = edits;
    if (!(await probeFileStat(localPath))?.isFile()) {
      this.workCopies.delete(fileId);
      return true;
    }
    if (!fileSha1) return false;
    // An upload that ends while we hash has replaced the very content that the page asks for.
    const wasPending = backups.hasPendingBackup(fileId);
    const sha1 = await storage.sha1OfFile(localPath).catch(() => undefined);
    if (sha1 === fileSha1.toLowerCase()) {
      // Others may have saved, and put this content back.
      if (fileVersion !== undefined) sessions.note(uuid, { cloudVersion: fileVersion });
      return false;
    }
    const hasEdit =
      wasPending ||
      backups.hasPendingBackup(fileId) ||
      backups.hasReleasedEdit(uuid) ||
      (await sessions.hasUnsentEdit(path.dirname(localPath), localPath));
    if (hasEdit) log.info(`[native-open] open local copy with pending edits: fileId=${fileId}`);
    return !hasEdit;
  }

  /** What it holds and the cloud doesn't stays for the person to find. */
  private retireWorkCopy(copy: WorkCopy): void {
    const { backups } = this.needs.edits;
    const isWaiting = backups.hasPendingBackup(copy.fileId);
    const isRetired = backups.retireTarget(copy, copy.uuid);
    const wasFollowed = this.followed.unfollow(copy.fileId);
    if (!isRetired) throw new OpenFailure(statusWords('open/old-copy'), TransferErrorCode.LOCAL_IO_DENIED);
    if (wasFollowed) this.followed.followOutdated([copy]);
    this.workCopies.delete(copy.fileId);
    if (isWaiting) this.tellOfKeptSave(copy);
  }

  /**
   * A save in a retired copy is sent like any other: its document may be back in its place. Beside a newer copy it goes to a
   * file of its own. Where that copy shows that the document lies elsewhere, the save stays here, and its user is told.
   */
  private async takeOutdatedSave(copy: WorkCopy): Promise<void> {
    const { uuid, fileId, fileName } = copy;
    const { sessions } = this.needs.edits;
    try {
      const save = await sessions.findKeptSave(uuid);
      // Where the save goes depends on the newer copy, if one is being fetched.
      while (this.openingMap.has(fileId)) await Promise.allSettled([this.openingMap.get(fileId)?.end]);
      // Another save may have had the copy sent again meanwhile.
      if (!save || this.isDisposed || !this.isInactiveCopy(uuid)) return;
      sessions.note(uuid, { kept: save });
      if (this.sendAgain(copy)) return;
    } catch (error) {
      log.error(`[native-open] cannot send save of old copy: fileId=${fileId}`, error);
    }
    this.tellOfKeptSave({ fileId, fileName });
  }

  /** False when the document lies elsewhere now. */
  private sendAgain({ uuid, localPath, fileId }: WorkCopy): boolean {
    const { sessions } = this.needs.edits;
    const formerCopyId = sessions.read(uuid)?.retainedBackupId;
    const target = sessions.sendAgain(uuid);
    if (!target) return false;
    const copy = { ...target, uuid, localPath, ...(target.fileId !== fileId && { formerCopyId }) };
    this.workCopies.set(copy.fileId, copy);
    this.followed.follow([copy], systemApp);
    return true;
  }

  private tellOfKeptSave({ fileId, fileName }: Pick<WorkCopy, 'fileId' | 'fileName'>): void {
    this.needs.onStatus({ fileId, fileName, status: 'error', ...statusWords('edit/outdated') });
  }

  private async downloadFile(opening: Opening): Promise<WorkCopy> {
    const { target, stop } = opening;
    // What is saved in the old copy from now on would replace the newer version in the cloud.
    if (this.followed.unfollow(target.fileId)) opening.hasLeftCopy = true;
    const old = this.workCopies.get(target.fileId);
    const copy = await this.downloads.downloadFile(target, stop.signal);
    if (old && opening.hasLeftCopy) this.followed.followOutdated([old]);
    opening.hasLeftCopy = false;
    this.workCopies.set(target.fileId, copy);
    return copy;
  }

  private followAgain(fileId: string): void {
    const copy = this.workCopies.get(fileId);
    const isLeft = copy && !this.followed.get(fileId) && !this.isInactiveCopy(copy.uuid);
    if (isLeft && !this.isDisposed) this.followed.follow([copy], systemApp);
  }

  private async openFile(opening: Opening, copy: WorkCopy): Promise<void> {
    const { edits, openHelper, onStatus } = this.needs;
    const { fileId, fileName, uuid, localPath } = copy;
    opening.stop.signal.throwIfAborted();
    opening.isHandedOver = true;
    edits.sessions.note(uuid, { openedAt: Date.now() });
    if (this.followed.get(fileId)) {
      log.info(`[native-open] startOpen re-open (already opened): fileId=${fileId}`);
      this.followed.noteUse(copy);
      await openHelper.doOpenWait(localPath);
      return;
    }
    onStatus({ fileId, status: 'opening' });
    const { appName } = await openHelper.doOpenWait(localPath);
    if (this.isDisposed) return;
    log.info(`[native-open] file opened: fileId=${fileId}, appName=${appName}`);
    onStatus({ fileId, fileName, status: 'watching' });
    this.followed.follow([copy], appName);
  }
}
