import type { EditTarget, RetainedEditCopy } from '../../../common/nativeOpen';
import { isCopyId } from '../records/editNames';
import { resolveEditFile } from '../records/editPaths';
import { sameOpenTarget } from '../records/editTargets';
import { fileKeyOf } from '../records/SnapshotRecords';
import type { EditBackupStore } from './EditBackupStore';
import { FilesBeside } from './FilesBeside';

/** What pages may ask of the copies on this machine. */
export class LocalEditCopies {
  readonly beside: FilesBeside;

  constructor(private readonly backups: EditBackupStore) {
    this.beside = new FilesBeside(backups.needs.sessions);
  }

  /** What can't go to its cloud file any more, was given up before it was there, or never had one. Newest first. */
  async listRetainedCopies(): Promise<RetainedEditCopy[]> {
    const { records, needs } = this.backups;
    const retired = needs.sessions.listRetired().map(({ uuid, fileName, retiredAt }) => ({
      workUuid: uuid,
      copy: { id: `work:${uuid}`, fileName, retainedAt: retiredAt },
    }));
    const released = needs.sessions.list().flatMap(({ uuid, fileName }) => {
      const copyId = this.backups.releasedEditOf(uuid);
      if (!copyId) return [];
      const { releasedAt: retainedAt = Date.now() } = records.readLocator(copyId) ?? {};
      return [{ workUuid: uuid, copy: { id: `work:${uuid}`, fileName, retainedAt } }];
    });
    const snapshots = records.locatorIds().flatMap(copyId => {
      const { workUuid, fileName, retainedAt } = records.readLocator(copyId) ?? {};
      if (!workUuid || !fileName || retainedAt === undefined) return [];
      return [{ workUuid, copy: { id: `snapshot:${copyId}`, fileName, retainedAt } }];
    });
    const listed = new Set<string>();
    const copies = this.beside.list();
    for (const { workUuid, copy } of [...retired, ...released, ...snapshots]) {
      if (listed.has(workUuid) || !(await this.resolveRetainedCopy(copy.id))) continue;
      if (copy.id.startsWith('work:')) listed.add(workUuid);
      copies.push(copy);
    }
    return copies.sort((a, b) => b.retainedAt - a.retainedAt);
  }

  /** The newest file of a retained copy. */
  async resolveRetainedCopy(id: string): Promise<string | undefined> {
    const [kind, uuid, ...more] = id.split(':');
    if (kind === 'beside' && uuid) return this.beside.resolve(uuid, more.join(':'));
    if (!isCopyId(uuid) || more.length) return undefined;
    const { records } = this.backups;
    if (kind === 'work') return (await this.newestOf(uuid)) ?? this.givenUpFile(uuid);
    const locator = kind === 'snapshot' ? records.readLocator(uuid) : undefined;
    return locator?.retainedAt ? records.snapshotFile(uuid, locator) : undefined;
  }

  /** It still goes to its cloud file, and this page may send it there. */
  canUploadCopy(copyId: string, mayUpload: (fileId: string) => boolean): boolean {
    const { records, needs } = this.backups;
    const locator = records.readLocator(copyId);
    if (!locator || locator.retainedAt || this.backups.needsRetirementRetry(locator.workUuid)) return false;
    const session = needs.sessions.read(locator.workUuid);
    return (
      mayUpload(locator.fileId) &&
      session?.source === 'drive' &&
      !session.retiredAt &&
      sameOpenTarget(session, locator) &&
      records.snapshotFile(copyId, locator) !== undefined
    );
  }

  /** How the next question names this edit, and what that continues. */
  nextTurn(copyId: string) {
    const { records, needs } = this.backups;
    return needs.sessions.nextTurn(records.readLocator(copyId)?.workUuid ?? '');
  }

  /** The cloud file has got this edit, and this version by it. */
  noteSent(copyId: string, cloudVersion: number): void {
    const { records, needs } = this.backups;
    const { workUuid, fileId } = records.readLocator(copyId) ?? {};
    if (workUuid && needs.sessions.read(workUuid)?.fileId === fileId)
      needs.sessions.note(workUuid, { cloudVersion });
  }

  /** Instead of being uploaded it stays for the person to find. */
  retainPendingCopy(copyId: string, owns: (fileId: string) => boolean): boolean {
    const { records, needs } = this.backups;
    const locator = records.readLocator(copyId);
    if (!locator || !owns(locator.fileId)) return false;
    if (records.pendingSnapshot(fileKeyOf(locator.fileId))?.copyId !== copyId) return false;
    const session = needs.sessions.read(locator.workUuid);
    // This client has just renamed or moved the file: the edit is being frozen anew, and goes there.
    if (session && !sameOpenTarget(session, locator)) return false;
    return this.backups.retireTarget(locator, locator.workUuid);
  }

  /** What the person edited, behind a failed upload: the newest that there is of it. */
  async resolveTaskCopy(copyId: string, target: EditTarget, latestId?: string): Promise<string | undefined> {
    const { records } = this.backups;
    const locator = records.readLocator(copyId);
    if (!locator || !sameOpenTarget(locator, target)) return undefined;
    const latest = records.readLocator(latestId);
    const isLater = latest?.workUuid === locator.workUuid && sameOpenTarget(latest, target);
    return (
      (await this.newestOf(locator.workUuid)) ??
      (latestId && isLater ? records.snapshotFile(latestId, latest) : undefined) ??
      records.snapshotFile(copyId, locator)
    );
  }

  /** The work file itself: what is saved there is still sent. */
  private givenUpFile(workUuid: string): string | undefined {
    const { sessions } = this.backups.needs;
    const session = sessions.read(workUuid);
    if (!session || session.retiredAt || !this.backups.hasReleasedEdit(workUuid)) return undefined;
    return resolveEditFile(sessions.rootDir, workUuid, session.localName);
  }

  /** Of a retired work copy: its work file when somebody edited it since, or else the snapshot that it keeps. */
  private async newestOf(workUuid: string): Promise<string | undefined> {
    const { records, needs } = this.backups;
    const session = needs.sessions.read(workUuid);
    if (session?.source !== 'drive' || !session.retiredAt) return undefined;
    const edited = await needs.sessions.changedRetiredPath(workUuid);
    if (edited) return edited;
    const copyId = session.retainedBackupId ?? records.pendingSnapshot(fileKeyOf(session.fileId))?.copyId;
    const locator = records.readLocator(copyId);
    const isOwn = locator?.workUuid === workUuid && sameOpenTarget(locator, session);
    return copyId && isOwn ? records.snapshotFile(copyId, locator) : undefined;
  }
}
