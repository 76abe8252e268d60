import { lstatSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { besideTurn, type EditTarget, type FileBeside, type NextTurn } from '../../../common/nativeOpen';
import { createMainLogger } from '../../log/logger';
import { writeFileWhole } from '../../storage/writeFileWhole';
import { isCopyId, isPlainFileName } from './editNames';
import {
  isGenuineEditFolder,
  isRealFile,
  isRealFolder,
  listEditMetadataDir,
  resolveEditFile,
  sameEditPath,
} from './editPaths';
import { editTargetOf, isNativeEditTarget, sameOpenTarget } from './editTargets';
import { type FileVersion, fileVersionOf, sameFileVersion } from './fileVersion';
import { type EditSessionRecord, isCloudFileName, type KeptSave, toSessionRecord } from './sessionRecord';

const log = createMainLogger('native-open:edit-session');

/** Some programs save every minute, for weeks. */
const rememberedContents = 1000;

export interface EditSession extends EditSessionRecord {
  uuid: string;
  /** The work file. */
  localPath: string;
}

/** What whoever opens a work copy knows of it. */
type WorkCopyFields = EditTarget &
  Pick<EditSessionRecord, 'localName' | 'source' | 'baselineSha1' | 'cloudVersion'>;

/** A content of a work copy that is to be in the cloud. */
export interface Baseline {
  baselineSha1: string;
  /** The work file that has it. */
  version: FileVersion;
}

export interface EditStoreNeeds {
  /** In lower-case hex, and off the event loop. */
  sha1OfFile(file: string): Promise<string>;
}

/** Remembers, one small file a work folder, to which cloud file the edited copy in it belongs. */
export class EditSessionStore {
  private readonly dir: string;
  private readonly parsed = new Map<string, { version: FileVersion; value: unknown }>();
  private hasParsedAll = false;

  constructor(
    readonly rootDir: string,
    private readonly needs: EditStoreNeeds,
  ) {
    this.dir = path.join(rootDir, '.sessions');
  }

  /** Only a folder directly in the root has one. */
  uuidOf(folder: string): string | undefined {
    const uuid = path.basename(folder);
    return isCopyId(uuid) && sameEditPath(folder, path.join(this.rootDir, uuid)) ? uuid : undefined;
  }

  read(uuid: string | undefined): EditSessionRecord | undefined {
    return isCopyId(uuid) && this.hasRecords() ? this.readRecord(uuid) : undefined;
  }

  /**
   * Source, baseline and cloud version stay as they were first noted; the file version only where none is given. Writes
   * nothing for a retired copy. Throws when it can't be written: no edit of such a copy could be sent.
   */
  save(uuid: string, fields: WorkCopyFields, version?: FileVersion | null): void {
    const { localName, fileName } = fields;
    if (!isNativeEditTarget(fields) || !isCloudFileName(fileName) || !isPlainFileName(localName))
      throw new Error('Invalid edit session');
    const stored = this.read(uuid);
    if (stored?.retiredAt) return;
    this.write(uuid, {
      ...stored,
      ...editTargetOf(fields),
      localName,
      source: stored?.source ?? fields.source,
      baselineSha1: stored?.baselineSha1 ?? fields.baselineSha1,
      cloudVersion: stored?.cloudVersion ?? fields.cloudVersion,
      version: version ?? stored?.version ?? null,
    });
  }

  /** The work copy no longer goes to its cloud file. False without a record. */
  retire(uuid: string, target: EditTarget, retainedBackupId?: string, baseline?: Baseline): boolean {
    if (!isCopyId(uuid)) throw new Error('Invalid edit session ID');
    const stored = this.read(uuid);
    if (!stored && !lstatSync(this.recordPath(uuid), { throwIfNoEntry: false })) return false;
    if (stored?.source !== 'drive' || !sameOpenTarget(stored, target))
      throw new Error('Invalid edit session binding');
    if (stored.retiredAt && !baseline && (!retainedBackupId || stored.retainedBackupId)) return true;
    this.write(uuid, {
      ...stored,
      ...baseline,
      retiredAt: stored.retiredAt ?? Date.now(),
      kept: stored.retiredAt ? stored.kept : { sha1: stored.baselineSha1, version: stored.version },
      retainedBackupId: retainedBackupId ?? stored.retainedBackupId,
    });
    return true;
  }

  /** Takes the retirement of a copy back: its saves go to its cloud file again. */
  resume(uuid: string): void {
    const { retiredAt, kept, retainedBackupId, ...stored } = this.read(uuid)!;
    this.write(uuid, stored);
  }

  /**
   * Somebody has saved in this retired copy. It goes to its cloud file again, or, when a newer copy has taken that over, to one
   * of its own beside it. Answers nothing, and changes nothing, when the newer copy shows that the file lies elsewhere now.
   */
  sendAgain(uuid: string): EditTarget | undefined {
    const { retiredAt, kept, retainedBackupId, ...stored } = this.read(uuid)!;
    const { besideOf = stored.fileId } = stored;
    const newer = this.listOf(besideOf);
    const place = { ...editTargetOf(stored), fileId: besideOf };
    if (newer.length && !newer.some(copy => sameOpenTarget(copy, place))) return undefined;
    const apart = newer.length ? { besideOf, fileId: `${besideOf}+${uuid}` } : {};
    // Without a baseline the save counts as unsent, also when a snapshot of it was made too late to be uploaded.
    const unsent = { baselineSha1: undefined, earlierSha1s: contentsOf(stored), version: null };
    this.write(uuid, { ...stored, ...apart, ...unsent });
    return { ...place, fileId: apart.fileId ?? stored.fileId };
  }

  /**
   * The copy belongs to this file beside its own from now on, as if it had been made from that: what it holds is still to be
   * sent. Answers how to take that back.
   */
  moveTo(uuid: string, { fileId, fileName, fileSha1, fileVersion }: FileBeside): () => void {
    const stored = this.readCurrent(uuid);
    this.write(uuid, {
      ...stored,
      fileId,
      fileName,
      besideOf: undefined,
      baselineSha1: fileSha1,
      earlierSha1s: undefined,
      version: null,
      cloudVersion: fileVersion,
      turn: stored.turn && besideTurn(stored.turn),
    });
    return () => this.write(uuid, stored);
  }

  /** The next question for a save, and what it continues. Throws when it can't be noted. */
  nextTurn(uuid: string): NextTurn {
    const stored = this.readCurrent(uuid);
    const { id, at } = stored.turn ?? { id: uuid, at: 0 };
    // It goes up whatever the clock does, and also over a kill.
    const turn = { id, at: Math.max(at + 1, Date.now()) };
    this.write(uuid, { ...stored, turn });
    const { besideOf, cloudVersion: fileVersion } = stored;
    return { turn, besideOf, fileVersion, knownSha1s: contentsOf(stored) };
  }

  /** This content waits for upload now. A failure costs no more than a second upload, and a copy too many. */
  recordFrozen(uuid: string, baseline: Baseline, frozenBackupId: string): void {
    const stored = this.read(uuid);
    if (stored?.source !== 'drive' || stored.retiredAt) return;
    const others = contentsOf(stored).filter(sha1 => sha1 !== baseline.baselineSha1);
    const earlierSha1s = stored.cloudVersion === undefined ? others.slice(-rememberedContents) : undefined;
    this.note(uuid, { ...baseline, earlierSha1s, frozenBackupId });
  }

  /** What the client can do without, such as that the next start needn't look at the file again. */
  note(uuid: string, fields: Partial<EditSessionRecord>): void {
    const stored = this.read(uuid);
    try {
      if (stored) this.write(uuid, { ...stored, ...fields });
    } catch (error) {
      log.warn('[edit-session] cannot save record', error);
    }
  }

  /** Copies that aren't retired and whose file is there. */
  list(): EditSession[] {
    return this.recordIds().flatMap(uuid => this.find(uuid));
  }

  /** Those of one cloud file. There may be thousands of others, so only the first time all are read. */
  listOf(fileId: string): EditSession[] {
    if (!this.hasParsedAll) for (const uuid of this.recordIds()) this.readRecord(uuid);
    this.hasParsedAll = true;
    const ids = [...this.parsed.keys()].filter(
      uuid => Object(this.parsed.get(uuid)?.value).fileId === fileId,
    );
    return ids.flatMap(uuid => this.find(uuid));
  }

  /** All, also those whose file has gone. */
  listRecords(): (EditSessionRecord & { uuid: string })[] {
    return this.recordIds().flatMap(uuid => {
      const record = this.readRecord(uuid);
      return record ? [{ ...record, uuid }] : [];
    });
  }

  listRetired(): (EditSessionRecord & { uuid: string; retiredAt: number })[] {
    return this.listRecords().flatMap(({ retiredAt, ...record }) =>
      record.source === 'drive' && retiredAt ? [{ ...record, retiredAt }] : [],
    );
  }

  /** Retired copies that editors may still have. */
  listOutdated(): EditSession[] {
    return this.listRetired().flatMap(record => {
      const { uuid, localName, kept } = record;
      const localPath = resolveEditFile(this.rootDir, uuid, localName);
      if (!localPath) return [];
      // Older clients have told of their saves, and noted nothing of it.
      if (!kept) this.note(uuid, { kept: { version: fileVersionOf(lstatSync(localPath)) } });
      return [{ ...record, localPath }];
    });
  }

  /** The last save in this retired copy, if it wasn't sent again or told to its user yet. */
  async findKeptSave(uuid: string): Promise<KeptSave | undefined> {
    const record = this.read(uuid);
    const file = record?.retiredAt && resolveEditFile(this.rootDir, uuid, record.localName);
    if (!file) return undefined;
    const version = fileVersionOf(lstatSync(file));
    if (sameFileVersion(version, record.kept?.version)) return undefined;
    // Some editors write a file several times for one save.
    const sha1 = await this.needs.sha1OfFile(file).catch(() => undefined);
    return sha1 && sha1 === record.kept?.sha1?.toLowerCase() ? undefined : { sha1, version };
  }

  /** The work file of a retired copy that somebody has edited since. */
  async changedRetiredPath(uuid: string): Promise<string | undefined> {
    const record = this.read(uuid);
    if (record?.source !== 'drive' || !record.retiredAt) return undefined;
    const find = () => resolveEditFile(this.rootDir, uuid, record.localName);
    const file = find();
    return file && (await this.differsFromBaseline(file, record)) ? find() : undefined;
  }

  /** The work file holds something that was never handed over for upload. */
  async hasUnsentEdit(folder: string, file: string): Promise<boolean> {
    const record = this.read(this.uuidOf(folder));
    if (!record || record.retiredAt || !isRealFile(file)) return false;
    return this.differsFromBaseline(file, record);
  }

  /** For the reclamation: throws when one can't be read. */
  reclaimRecords(): Map<string, EditSessionRecord> {
    const ids = listEditMetadataDir(this.dir).flatMap(copyIdOfRecord);
    return new Map(
      ids.map(uuid => {
        const record = this.readRecord(uuid, true);
        if (!record) throw new Error('Invalid edit session record');
        return [uuid, record];
      }),
    );
  }

  remove(uuid: string): void {
    if (!isCopyId(uuid)) return;
    this.parsed.delete(uuid);
    try {
      rmSync(this.recordPath(uuid), { force: true });
    } catch (error) {
      log.warn('[edit-session] cannot remove record:', error);
    }
  }

  /** A touched file, or one that moved with the whole disk, is another version with the same content. */
  private async differsFromBaseline(file: string, { version, baselineSha1 }: EditSessionRecord) {
    if (sameFileVersion(fileVersionOf(lstatSync(file)), version)) return false;
    if (!baselineSha1) return true;
    const sha1 = await this.needs.sha1OfFile(file).catch(() => undefined);
    return sha1 !== baselineSha1.toLowerCase();
  }

  private find(uuid: string): EditSession[] {
    const record = this.readRecord(uuid);
    if (!record || record.retiredAt) return [];
    const folder = path.join(this.rootDir, uuid);
    const localPath = path.join(folder, record.localName);
    if (isRealFile(localPath)) return [{ ...record, uuid, localPath }];
    if (!lstatSync(folder, { throwIfNoEntry: false })) this.remove(uuid);
    return [];
  }

  /** The work folders that have a record, be it readable or not. */
  recordIds(): string[] {
    if (!this.hasRecords()) return [];
    try {
      return readdirSync(this.dir).flatMap(name => {
        // Whoever was killed while writing has left it.
        if (name.endsWith('.tmp')) rmSync(path.join(this.dir, name), { force: true });
        return copyIdOfRecord(name);
      });
    } catch (error) {
      log.warn('[edit-session] cannot list records:', error);
      return [];
    }
  }

  private readCurrent(uuid: string): EditSessionRecord {
    const stored = this.read(uuid);
    if (stored?.source !== 'drive' || stored.retiredAt) throw new Error('No edit session');
    return stored;
  }

  private write(uuid: string, record: EditSessionRecord): void {
    mkdirSync(this.rootDir, { recursive: true, mode: 0o700 });
    if (isGenuineEditFolder(this.rootDir)) mkdirSync(this.dir, { recursive: true, mode: 0o700 });
    if (!this.hasRecords()) throw new Error('Invalid edit session directory');
    this.parsed.delete(uuid);
    writeFileWhole(this.recordPath(uuid), JSON.stringify(record));
    this.readRecord(uuid);
  }

  private readRecord(uuid: string, isStrict = false): EditSessionRecord | undefined {
    const file = this.recordPath(uuid);
    try {
      const found = lstatSync(file, { throwIfNoEntry: false });
      if (!found?.isFile()) return undefined;
      const version = fileVersionOf(found);
      let parsed = this.parsed.get(uuid);
      if (!parsed || !sameFileVersion(parsed.version, version)) {
        parsed = { version, value: JSON.parse(readFileSync(file, 'utf8')) };
        this.parsed.set(uuid, parsed);
      }
      return toSessionRecord(parsed.value, isStrict);
    } catch (error) {
      log.warn('[edit-session] cannot read record:', error);
      return undefined;
    }
  }

  private hasRecords(): boolean {
    return [path.dirname(this.rootDir), this.rootDir, this.dir].every(isRealFolder);
  }

  private recordPath(uuid: string): string {
    return path.join(this.dir, `${uuid}.json`);
  }
}

/** The oldest first. */
const contentsOf = ({ earlierSha1s = [], baselineSha1 }: EditSessionRecord): string[] =>
  [...earlierSha1s, ...(baselineSha1 ? [baselineSha1] : [])].map(sha1 => sha1.toLowerCase());

const copyIdOfRecord = (name: string): string[] => {
  const uuid = path.basename(name, '.json');
  return name.endsWith('.json') && isCopyId(uuid) ? [uuid] : [];
};
