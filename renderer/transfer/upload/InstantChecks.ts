import type { DiskItem } from '../../../common/diskItem';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { isGone } from '../../drive/api/isGone';
import { translate } from '../../foundation/i18n/i18n';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import { TransferError, UploadError } from '../model/errors';
import type {
  InstantUploadResult,
  UploadIntent,
  UploadParams,
  UploadPrepareResult,
  UploadTarget,
  UploadTaskInput,
} from '../model/records';
import type { TransferServiceDeps } from '../serviceDeps';
import { type CloudFolders, targetDirMissingRets } from './CloudFolders';
import type { EditUploads } from './EditUploads';
import type { FolderLooks } from './FolderLooks';
import type { InstantUploadService } from './InstantUploadService';
import { type LatestChoices, outdatedUpload, replacedGone } from './LatestChoices';
import { makeUploadSnapshot } from './makeUploadSnapshot';
import type { UploadContexts } from './UploadContexts';
import type { UploadReports } from './UploadReports';
import { isForSafeBox, shownPathOf } from './uploadNames';

export const isTargetGone = (error: unknown): boolean =>
  error instanceof UploadError && targetDirMissingRets.includes(error.ret);

interface Needs {
  /** Without it, nothing can be asked. */
  uploadService?: InstantUploadService;
  contexts: UploadContexts;
  folders: CloudFolders;
  edits: EditUploads;
  choices: LatestChoices;
  reports: UploadReports;
  perf: TransferPerfReporter;
  findFile: TransferServiceDeps['findFile'];
  looks?: FolderLooks;
  serviceNow: TransferServiceDeps['serviceNow'];
}

type Content = Pick<UploadParams, 'fileSha' | 'fileSize'>;

const savedElsewhere = () => outdatedUpload(translate('要替换的文件在别处有更新，重试将替换它'));

/** In milliseconds: so soon after a choice nobody is expected to have saved there. */
const freshFor = 60_000;

/** Asks the service for a file: it has the content already, or grants its upload. */
export class InstantChecks {
  /** What is asked just now, by task: whether the file is in the drive by that. */
  private readonly asking = new Map<string, Promise<boolean>>();
  /** By place. Though its upload has been paused since, the service may still do what it was asked there. */
  private readonly unanswered = new Map<string, Promise<unknown>>();

  constructor(private readonly needs: Needs) {}

  get isPossible(): boolean {
    return this.needs.uploadService !== undefined;
  }

  isAsking(taskId: string): boolean {
    return this.asking.has(taskId);
  }

  /** Waits for the answer, if the service is being asked. */
  async hasListed(taskId: string): Promise<boolean> {
    return (await this.asking.get(taskId)) ?? false;
  }

  /** A folder that this page made and somebody deleted is made anew, once. */
  async ask(
    input: UploadTaskInput,
    first: UploadTarget,
    content: Content,
    check: () => void,
  ): Promise<{ target: UploadTarget; result: InstantUploadResult }> {
    const { folders, perf } = this.needs;
    let target = first;
    let result: InstantUploadResult;
    try {
      result = await this.askFor(input, target, content, check);
    } catch (error) {
      if (!isTargetGone(error) || !target.cacheKey) throw error;
      await folders.invalidateUploadTarget(target, input);
      target = await folders.ensureUploadTarget(input, check);
      result = await this.askFor(input, target, content, check);
    }
    perf.count('upload', result.instantSuccess ? 'instantHit' : 'instantMiss');
    return { target, result };
  }

  /** The end of an upload that sent nothing. */
  completed(
    input: UploadTaskInput,
    { pdirKey, ppdirKey }: UploadTarget,
    fileSize: number,
    { fileId, fileMtime, fileCtime }: InstantUploadResult,
  ): UploadPrepareResult {
    const { taskId, displayName, fileName, filePath, targetPath } = input;
    const completedSnapshot: TransferTaskSnapshot = makeUploadSnapshot(
      taskId,
      displayName,
      { status: 'completed', totalBytes: fileSize, loadedBytes: fileSize, targetFileId: fileId },
      shownPathOf(input, filePath),
      targetPath,
      pdirKey,
    );
    this.needs.reports.noteInstantUpload(completedSnapshot, {
      taskId,
      pdirKey,
      ppdirKey,
      fileName,
      fileId,
      fileSize,
      fileMtime,
      fileCtime,
      transferMode: 'instant',
    });
    return { instantSuccess: true, fileSize, completedSnapshot };
  }

  private async askFor(
    input: UploadTaskInput,
    target: UploadTarget,
    { fileSha, fileSize }: Content,
    check: () => void,
  ): Promise<InstantUploadResult> {
    const { uploadService, contexts, edits, choices, perf } = this.needs;
    const { taskId, fileName, safeToken } = input;
    const { pdirKey, ppdirKey } = target;
    const place = `${pdirKey}/${fileName}`;
    await this.unanswered.get(place);
    check();
    await this.assertReplacedThere(input, pdirKey);
    await this.assertNothingNewer(input, pdirKey);
    const earlierName = await this.nameOfEarlier(input, pdirKey, fileSha);
    const { fileExistOption = 2 } = contexts.get(taskId)?.input ?? input;
    const { nativeEditFileId: fileId, nativeEditLocalCopyId } = contexts.get(taskId)?.input ?? {};
    const assertEditTarget = async () => {
      check();
      if (!fileId) return;
      const edited = { fileId, fileName, pdirKey, ppdirKey };
      await edits.assertNativeEditTarget(edited, nativeEditLocalCopyId, check);
    };
    await assertEditTarget();
    check();
    choices.assertLatest(taskId, pdirKey);
    const startedAt = performance.now();
    const answer = uploadService!.checkInstantUpload({
      ppdirKey,
      pdirKey,
      // What it holds now takes the place of that, and none beside it.
      fileName: earlierName ?? fileName,
      fileSize,
      fileMd5: '',
      fileSha,
      fileExistOption: earlierName ? 1 : fileExistOption,
      extInfo: { batchId: '', batchIndex: 1, batchTotal: 1 },
      safeToken,
    });
    const isThere = answer.then(
      ({ instantSuccess }) => instantSuccess,
      () => false,
    );
    this.asking.set(taskId, isThere);
    this.unanswered.set(place, isThere);
    const result = await answer.finally(() => {
      this.asking.delete(taskId);
      if (this.unanswered.get(place) === isThere) this.unanswered.delete(place);
    });
    perf.record('upload', 'instantCheck', performance.now() - startedAt);
    const context = contexts.get(taskId);
    const { fileVersion: version = 0, filename = fileName } = result;
    if (context?.asked && filename !== fileName)
      contexts.keep(taskId, { ...context, asked: { ...context.asked, name: filename } });
    // What is in the drive is shown, whatever was wanted meanwhile.
    if (result.instantSuccess) return result;
    // A locked box can't be looked through.
    if (context && fileExistOption === 1 && filename === fileName && !isForSafeBox(input)) {
      // Times don't tell of whoever had begun to save before this upload was chosen.
      if (!fileId && version > (context.grantedVersion ?? version)) {
        const file = await this.findFile(pdirKey, fileName, context.input);
        if (file && !this.isOwn(file)) throw savedElsewhere();
      }
      const replacedId = version > 1 ? result.fileId : undefined;
      contexts.keep(taskId, { ...context, replacedId, grantedVersion: version });
    }
    // A grant is void once others have saved, but not for what they saved before it was given.
    await assertEditTarget();
    return result;
  }

  /**
   * Somebody may have moved it into the safe box since: its new content must not lie open in its old place. Or they have
   * saved there, and whoever chose to replace the file has never seen that.
   */
  private async assertReplacedThere({ taskId, fileName }: UploadTaskInput, pdirKey: string): Promise<void> {
    const { replacedId, input } = this.needs.contexts.get(taskId) ?? {};
    // Edits see to that themselves.
    if (!replacedId || !input || input.nativeEditFileId) return;
    const savedAt = await this.needs.looks?.savedAt(pdirKey, fileName, replacedId);
    if (savedAt && !this.isSince(savedAt, input)) return;
    const file = await this.findFile(pdirKey, fileName, input);
    if (!file) {
      const message = translate('要替换的文件已被移动或删除，重试将上传为新文件');
      throw new TransferError({ code: 'transfer/upload_failed', message, errorReason: replacedGone });
    }
    const isThere = file.key === replacedId;
    if (isThere ? this.isSavedElsewhere(file, input) : !this.isOwn(file)) throw savedElsewhere();
  }

  /** The upload may have waited for days, with all others of its folder. */
  private async assertNothingNewer({ taskId, fileName }: UploadTaskInput, pdirKey: string): Promise<void> {
    const { replacedId, input } = this.needs.contexts.get(taskId) ?? {};
    if (replacedId || input?.fileExistOption !== 1 || input.nativeEditFileId || isForSafeBox(input)) return;
    const { chosenAt = Infinity } = input;
    if (Date.now() - chosenAt < freshFor) return;
    const savedAt = await this.needs.looks?.savedAt(pdirKey, fileName);
    if (!savedAt || !this.isSince(savedAt, input)) return;
    const file = await this.findFile(pdirKey, fileName, input);
    if (file && this.isSavedElsewhere(file, input)) throw savedElsewhere();
  }

  /** Since the upload was chosen, and not by another one of this list. */
  private isSavedElsewhere(file: Pick<DiskItem, 'modifyTime' | 'sha'>, input: UploadIntent): boolean {
    return Boolean(file.sha) && this.isSince(file.modifyTime, input) && !this.isOwn(file);
  }

  /** An upload of this list has brought what it holds. */
  private isOwn({ sha = '' }: Pick<DiskItem, 'sha'>): boolean {
    return [...this.needs.contexts.entries()].some(([, { asked }]) => asked?.shas.includes(sha));
  }

  /** The service has a clock of its own. */
  private isSince(time: number, { chosenAt = Infinity }: UploadIntent): boolean {
    const { serviceNow = Date.now } = this.needs;
    return time > chosenAt + serviceNow() - Date.now();
  }

  /**
   * What the file was before an edit may have come through unheard: the service does so with contents that it knows.
   * Answers its name there.
   */
  private async nameOfEarlier(
    { taskId, fileName }: UploadTaskInput,
    pdirKey: string,
    fileSha: string,
  ): Promise<string | undefined> {
    const { contexts, choices, serviceNow = Date.now } = this.needs;
    const context = contexts.get(taskId);
    if (!context) return undefined;
    const { asked = { at: serviceNow(), shas: [] } } = context;
    const { at, shas, name = fileName } = asked;
    if (!shas.includes(fileSha))
      contexts.keep(taskId, { ...context, asked: { ...asked, shas: [...shas, fileSha] } });
    if (context.input.fileExistOption === 1 || !shas.some(sha => sha !== fileSha)) return undefined;
    const file = await this.findFile(pdirKey, name, context.input);
    // Others may have put the same there: before, or from another folder of this machine.
    const isOwn = file && shas.includes(file.sha ?? '') && file.modifyTime >= at;
    return isOwn && !choices.isOfAnother(taskId, pdirKey, file.key) ? name : undefined;
  }

  private async findFile(dirKey: string, name: string, input: UploadIntent) {
    try {
      return await this.needs.findFile?.(dirKey, name, isForSafeBox(input));
    } catch (error) {
      if (!isGone(error)) throw error;
      return undefined;
    }
  }
}
