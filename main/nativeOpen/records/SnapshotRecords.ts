import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import type { EditTarget } from '../../../common/nativeOpen';
import { createMainLogger } from '../../log/logger';
import { writeFileWhole } from '../../storage/writeFileWhole';
import { isCopyId, isSafeBaseName, isSha256, snapshotName } from './editNames';
import { isRealFile, isRealFolder, listEditMetadataDir, resolveEditFile } from './editPaths';
import { editTargetOf, isNativeEditTarget, sameOpenTarget } from './editTargets';

const log = createMainLogger('native-open:edit-backup');

/** Which snapshot of a cloud file is to be uploaded next. */
interface PendingBackupManifest extends EditTarget {
  workUuid?: string;
  /** The snapshot's id and name. */
  relativePath: string;
}

/** From which work copy a snapshot is. */
interface SnapshotLocator extends EditTarget {
  workUuid: string;
  /** It stays for the person to find. */
  retainedAt?: number;
  /** Its upload was given up. */
  releasedAt?: number;
}

/** The snapshot that was the last to wait for upload to a cloud file. */
export interface PendingSnapshot {
  copyId: string;
  backupPath: string;
  manifest: PendingBackupManifest;
  locator?: SnapshotLocator;
}

/** Names the records of a cloud file. */
export const fileKeyOf = (fileId: string): string => createHash('sha256').update(fileId).digest('hex');

/** The small files beside the snapshots of an account. Each kind has a folder, and only a real one counts. */
export class SnapshotRecords {
  private readonly pending: string;
  private readonly identities: string;
  private readonly locators: string;

  constructor(private readonly rootDir: string) {
    this.pending = path.join(rootDir, '.pending');
    this.identities = path.join(this.pending, 'snapshots');
    this.locators = path.join(rootDir, '.locators');
  }

  /** Strictly, a damaged record is none: a snapshot could go that should stay. */
  readPending(fileKey: string, isStrict = false): PendingBackupManifest | undefined {
    const file = path.join(this.pending, `${fileKey}.json`);
    if (!isSha256(fileKey)) return undefined;
    return this.readJson(file, [this.pending, this.identities], value =>
      toManifest(value, fileKey, isStrict),
    );
  }

  readLocator(copyId: string | undefined, isStrict = false): SnapshotLocator | undefined {
    if (!isCopyId(copyId)) return undefined;
    return this.readJson(this.locatorPath(copyId), [this.locators], value => toLocator(value, isStrict));
  }

  /** None when it isn't there any more. */
  pendingSnapshot(fileKey: string): PendingSnapshot | undefined {
    const manifest = this.readPending(fileKey);
    const [copyId = '', name = ''] = manifest?.relativePath.split('/') ?? [];
    const backupPath = resolveEditFile(this.rootDir, copyId, name);
    if (!manifest || !backupPath || this.readIdentity(copyId) !== fileKey) return undefined;
    const locator = this.readLocator(copyId);
    return { copyId, backupPath, manifest, ...(locator && sameOpenTarget(locator, manifest) && { locator }) };
  }

  /** The file of a snapshot. */
  snapshotFile(copyId: string, { fileName }: EditTarget): string | undefined {
    return resolveEditFile(this.rootDir, copyId, snapshotName(fileName));
  }

  /** The key of the cloud file for which a snapshot waited last. */
  readIdentity(copyId: string): string | undefined {
    const file = path.join(this.identities, copyId);
    if (!isCopyId(copyId) || !this.areReal(this.pending, this.identities) || !isRealFile(file))
      return undefined;
    const key = readFileSync(file, 'utf8');
    return isSha256(key) ? key : undefined;
  }

  /** From now on this snapshot of the cloud file is to be uploaded, and no other. */
  commitPending(copyId: string, manifest: PendingBackupManifest): void {
    const key = fileKeyOf(manifest.fileId);
    this.make(this.pending, this.identities);
    try {
      writeFileWhole(path.join(this.identities, copyId), key);
      writeFileWhole(path.join(this.pending, `${key}.json`), JSON.stringify(manifest));
    } catch (error) {
      this.removeIdentity(copyId);
      throw error;
    }
  }

  writeLocator(copyId: string, locator: SnapshotLocator): void {
    this.make(this.locators);
    writeFileWhole(this.locatorPath(copyId), JSON.stringify(locator));
  }

  removePending(fileKey: string): void {
    this.remove(this.pending, `${fileKey}.json`);
  }

  removeIdentity(copyId: string): void {
    this.remove(this.identities, copyId);
  }

  removeLocator(copyId: string): void {
    this.remove(this.locators, `${copyId}.json`);
  }

  pendingKeys(): string[] {
    return listEditMetadataDir(this.pending).flatMap(recordName(isSha256));
  }

  locatorIds(): string[] {
    return listEditMetadataDir(this.locators).flatMap(recordName(isCopyId));
  }

  /** All records, for the reclamation. Throws when one that says what waits can't be read. */
  reclaimReferences() {
    const pending = this.pendingKeys().map(key => {
      const manifest = this.readPending(key, true);
      if (!manifest) throw new Error('Invalid pending edit backup');
      const copyId = path.posix.dirname(manifest.relativePath);
      return [key, { copyId, manifest, isThere: this.pendingSnapshot(key) !== undefined }] as const;
    });
    const identityIds = listEditMetadataDir(this.identities).filter(isCopyId);
    return {
      pending: new Map(pending),
      /** Nothing for a damaged one, here and below. */
      identities: new Map(identityIds.map(id => [id, this.readIdentity(id)])),
      locators: new Map(this.locatorIds().map(id => [id, this.readLocator(id, true)])),
    };
  }

  private locatorPath(copyId: string): string {
    return path.join(this.locators, `${copyId}.json`);
  }

  private readJson<Found>(file: string, folders: string[], read: (value: unknown) => Found | undefined) {
    if (!this.areReal(...folders) || !isRealFile(file)) return undefined;
    try {
      return read(JSON.parse(readFileSync(file, 'utf8')));
    } catch (error) {
      log.warn('[edit-backup] cannot read record:', error);
      return undefined;
    }
  }

  private make(...folders: string[]): void {
    for (const folder of folders) mkdirSync(folder, { recursive: true, mode: 0o700 });
    if (!this.areReal(...folders)) throw new Error('Invalid edit metadata directory');
  }

  private remove(folder: string, name: string): void {
    if (this.areReal(folder) && isRealFile(path.join(folder, name))) rmSync(path.join(folder, name));
  }

  private areReal(...folders: string[]): boolean {
    return [path.dirname(this.rootDir), this.rootDir, ...folders].every(isRealFolder);
  }
}

const recordName = (isName: (name: string) => boolean) => (file: string) => {
  const name = path.basename(file, '.json');
  return file.endsWith('.json') && isName(name) ? [name] : [];
};

function toManifest(value: unknown, fileKey: string, isStrict: boolean): PendingBackupManifest | undefined {
  const { fileName, workUuid, relativePath } = Object(value);
  if (!isNativeEditTarget(value) || !isSafeBaseName(fileName) || fileKeyOf(value.fileId) !== fileKey)
    return undefined;
  if (isStrict && workUuid !== undefined && !isCopyId(workUuid)) return undefined;
  const [copyId] = String(relativePath).split('/');
  if (!isCopyId(copyId)) return undefined;
  if (![snapshotName(fileName), fileName].some(name => relativePath === `${copyId}/${name}`))
    return undefined;
  return { ...editTargetOf(value), relativePath, ...(isCopyId(workUuid) && { workUuid }) };
}

function toLocator(value: unknown, isStrict: boolean): SnapshotLocator | undefined {
  const { fileName, workUuid, retainedAt, releasedAt } = Object(value);
  if (!isNativeEditTarget(value) || !isSafeBaseName(fileName) || !isCopyId(workUuid)) return undefined;
  if (isStrict && [retainedAt, releasedAt].some(time => time !== undefined && !Number.isFinite(time)))
    return undefined;
  return {
    ...editTargetOf(value),
    workUuid,
    ...(Number.isFinite(retainedAt) && { retainedAt }),
    ...(Number.isFinite(releasedAt) && { releasedAt }),
  };
}
