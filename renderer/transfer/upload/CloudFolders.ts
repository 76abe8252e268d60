import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import { inWords, RequestProtocolError, serverErrorTable } from '../../foundation/errors';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import { TransferError } from '../model/errors';
import type { MadeFolder, UploadContext, UploadTarget, UploadTaskInput } from '../model/records';
import { displayNameOf, folderOf, isForSafeBox } from './uploadNames';

/** The folders of the drive. */
export interface DriveFolders {
  createCloudDir(
    parentKey: string,
    name: string,
    grandParentKey?: string,
    options?: { safeToken?: string },
  ): Promise<{ dirKey: string }>;
  /** Whether one of these was deleted and can still be restored. */
  isInBin(dirKeys: readonly string[]): Promise<boolean>;
}

/** Where the next run finds them. */
export interface StoredFolders {
  /** The outermost one is written down at once: from there the others are found by their names. */
  setUploadFolder(key: string, folder: MadeFolder, isOutermost: boolean): void;
  removeUploadFolder(key: string): void;
}

interface Needs extends DriveFolders {
  perf: TransferPerfReporter;
  stored: StoredFolders;
}

/** The service's codes for a target folder that is gone. */
export const targetDirMissingRets: readonly unknown[] = [1019, 1119, 1120, 210104, -44462];

/** An upload into a folder that may have to be made. */
type FolderUse = Pick<UploadTaskInput, 'pdirKey' | 'ppdirKey' | 'safeToken' | 'wasSafeBox' | 'dirBatchId'>;

type Outcome = UploadTarget | { missingParent: TransferError } | undefined;

interface Entry {
  creation: Promise<Outcome>;
  target?: UploadTarget;
}

/**
 * The cloud folders of folder uploads. The first file that needs one makes it, and the others of its intake wait for the
 * same, also after a restart: by then somebody may have moved or renamed it. When somebody deletes one meanwhile, it is
 * made anew; but what is to go into one that has moved into the safe box must not lie open in another of its name.
 */
export class CloudFolders {
  private readonly made = new Map<string, Entry>();

  constructor(private readonly needs: Needs) {}

  async ensureUploadTarget(input: UploadTaskInput, check: () => void = () => {}): Promise<UploadTarget> {
    check();
    const { relDir = '', pdirKey, ppdirKey } = input;
    if (!relDir) return { pdirKey, ppdirKey };
    const startedAt = performance.now();
    const target = await this.ensureCloudDirPath(input, relDir, { pdirKey, ppdirKey }, check);
    this.needs.perf.record('upload', 'ensureDir', performance.now() - startedAt);
    return target;
  }

  async ensureCloudDirPath(
    input: FolderUse,
    relDir: string,
    root: UploadTarget,
    check: () => void = () => {},
  ): Promise<UploadTarget> {
    if (!relDir) return root;
    const key = keyOf(input, relDir);
    for (let isSecondTry = false; ; ) {
      let entry = this.made.get(key);
      if (!entry) {
        const parent = await this.ensureCloudDirPath(input, folderOf(relDir), root, check);
        check();
        if (parent.cacheKey && this.made.get(parent.cacheKey)?.target !== parent) continue;
        const name = relDir.slice(relDir.lastIndexOf('/') + 1);
        entry = this.made.get(key) ?? this.create(key, parent, name, input);
      }
      const outcome = await entry.creation.finally(check);
      if (outcome && 'missingParent' in outcome) {
        if (isSecondTry) throw outcome.missingParent;
        isSecondTry = true;
      } else if (outcome && this.made.get(key) === entry) return outcome;
    }
  }

  /** The folder of an upload, if it is known by now. */
  knownTarget({ input, relDir, dirBatchId }: UploadContext): UploadTarget | undefined {
    return relDir ? this.made.get(keyOf({ ...input, dirBatchId }, relDir))?.target : input;
  }

  /** The folders that an upload goes through, as far as they are known: first the one that was chosen for it. */
  wayOf({ input, relDir = '', dirBatchId }: UploadContext): string[] {
    const way = [input.pdirKey];
    for (let end = relDir.indexOf('/'); relDir; end = relDir.indexOf('/', end + 1)) {
      const dir = end < 0 ? relDir : relDir.slice(0, end);
      const pdirKey = this.made.get(keyOf({ ...input, dirBatchId }, dir))?.target?.pdirKey;
      if (pdirKey) way.push(pdirKey);
      if (!pdirKey || end < 0) break;
    }
    return way;
  }

  /**
   * For a target that the service no longer has. Fails when none is made in its place: the service doesn't tell a deleted
   * folder from one in the safe box, but only the deleted one is in the bin.
   */
  async invalidateUploadTarget(target: UploadTarget, purpose: FolderUse): Promise<void> {
    const { cacheKey } = target;
    if (!cacheKey || this.made.get(cacheKey)?.target !== target) return;
    const way = [...this.made].flatMap(([key, { target }]) =>
      target && isWithin(cacheKey, key) ? [target.pdirKey] : [],
    );
    if (!isForSafeBox(purpose) && !(await this.needs.isInBin(way))) {
      throw new TransferError({
        code: 'transfer/upload_directory_failed',
        ...inWords('cloud-folder/gone'),
        errorReason: 'upload_closed',
      });
    }
    if (this.made.get(cacheKey)?.target !== target) return;
    for (const key of [...this.made.keys()]) {
      if (!isWithin(key, cacheKey)) continue;
      this.made.delete(key);
      this.needs.stored.removeUploadFolder(key);
    }
  }

  /** Those that an earlier run has made. */
  restore(folders: Map<string, MadeFolder>): void {
    for (const [cacheKey, { pdirKey, ppdirKey }] of folders) {
      const target = { pdirKey, ppdirKey, cacheKey };
      this.made.set(cacheKey, { creation: Promise.resolve(target), target });
    }
  }

  clear(): void {
    this.made.clear();
  }

  private create(key: string, parent: UploadTarget, name: string, input: FolderUse): Entry {
    const entry = {} as Entry;
    entry.creation = this.createDir(key, entry, parent, name, input);
    entry.creation.catch(() => {}); // told to each file that waits for it
    this.made.set(key, entry);
    return entry;
  }

  private async createDir(
    key: string,
    entry: Entry,
    parent: UploadTarget,
    name: string,
    input: FolderUse,
  ): Promise<Outcome> {
    const { safeToken, dirBatchId } = input;
    try {
      const { createCloudDir, stored } = this.needs;
      const options = safeToken ? { safeToken } : undefined;
      const made = await createCloudDir(parent.pdirKey, name, parent.ppdirKey, options);
      if (this.made.get(key) !== entry) return undefined;
      if (!made?.dirKey) throw new Error('missing dirKey');
      const folder = { pdirKey: made.dirKey, ppdirKey: parent.pdirKey };
      entry.target = { ...folder, cacheKey: key };
      stored.setUploadFolder(key, { ...folder, dirBatchId }, !parent.cacheKey);
      return entry.target;
    } catch (cause) {
      if (this.made.get(key) !== entry) return undefined;
      const ret = cause instanceof RequestProtocolError ? cause.ret : undefined;
      const isParentGone = targetDirMissingRets.includes(ret);
      const failure = new TransferError({
        code: 'transfer/upload_directory_failed',
        ...describeRefusal(cause, displayNameOf({ safeToken }, name)),
        errorCode:
          ret ??
          mapOsErrorToTransferCode(Object(cause).code, 'upload') ??
          TransferErrorCode.DIR_CREATE_FAILED,
        stage: 'dir_create',
        cause,
      });
      if (parent.cacheKey && isParentGone) {
        await this.invalidateUploadTarget(parent, input).catch(refusal => {
          this.made.delete(key);
          throw refusal;
        });
        return { missingParent: failure };
      }
      this.made.delete(key);
      throw failure;
    }
  }
}

const isWithin = (key: string, folder: string) => key === folder || key.startsWith(`${folder}/`);

/** The rows are those of files in the folder: they say which name it is about. */
function describeRefusal(cause: unknown, name: string) {
  const ret = cause instanceof RequestProtocolError ? Number(cause.ret) : 0;
  if (ret === 1088) return inWords('cloud-folder/bad-name', { name });
  if (ret === 1051) return inWords('cloud-folder/name-taken', { name });
  return serverErrorTable[ret] ? inWords('service/refused', { ret }) : inWords('cloud-folder/no-target');
}

const keyOf = ({ dirBatchId, pdirKey, ppdirKey, safeToken }: FolderUse, relDir: string) =>
  `${JSON.stringify([dirBatchId ?? null, pdirKey, ppdirKey, Boolean(safeToken)])}:${relDir}`;
