import type { DiskItem } from '../../../common/diskItem';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { replacedIsGone, replacedIsOther } from '../../../common/wire/harbelOrdiskClient';
import { isGone } from '../../drive/api/isGone';
import { translate } from '../../foundation/i18n/i18n';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import { TransferError, UploadError } from '../model/errors';
import type {
  InstantUploadResult,
  UploadContext,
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

/** Why the service takes nothing to this place. */
function reasonOf(error: unknown): unknown {
  const ret = error instanceof UploadError ? error.ret : undefined;
  if (ret === replacedIsOther) return savedElsewhere();
  if (ret !== replacedIsGone) return error;
  const message = translate('要替换的文件已被移动或删除，重试将上传为新文件');
  return new TransferError({ code: 'transfer/upload_failed', message, errorReason: replacedGone });
}

/** In milliseconds: so soon after a choice nobody is expected to have saved there. */
const freshFor = 60_000;

/** Asks the service for a file: it has the content already, or grants its upload. */
export class InstantChecks {
  /** What is asked just now, by task: whether the file is in the drive by that. */
  private readonly asking = new Map<string, Promise<boolean>>();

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
    await this.assertNothingNewer(input, pdirKey);
    const { fileExistOption = 2 } = contexts.get(taskId)?.input ?? input;
    const edit = await edits.begin(taskId, { fileName, pdirKey, ppdirKey }, check);
    check();
    choices.assertLatest(taskId, pdirKey);
    const startedAt = performance.now();
    const answer = uploadService!.checkInstantUpload({
      ppdirKey,
      pdirKey,
      fileName,
      fileSize,
      fileMd5: '',
      fileSha,
      fileExistOption,
      replacing: contexts.get(taskId)?.replacing,
      turn: this.nextTurn(taskId),
      ...edit?.fields,
      extInfo: { batchId: '', batchIndex: 1, batchTotal: 1 },
      safeToken,
    });
    const isThere = answer.then(
      ({ instantSuccess }) => instantSuccess,
      () => false,
    );
    this.asking.set(taskId, isThere);
    const result = await answer
      .finally(() => this.asking.delete(taskId))
      .catch(error => {
        if (edit) return edit.refused(error);
        throw reasonOf(error);
      });
    perf.record('upload', 'instantCheck', performance.now() - startedAt);
    const context = contexts.get(taskId);
    // From now on it replaces nothing else.
    if (context && fileExistOption === 1 && !edit) {
      const { fileId: key = '', fileVersion = 1 } = result;
      const replacing = fileVersion > 1 ? { key, version: fileVersion - 1 } : { key: '' };
      contexts.keep(taskId, { ...context, replacing });
    }
    await edit?.answered(result);
    return result;
  }

  /** By the clock of the service: after a kill, nobody here knows the last one. */
  private nextTurn(taskId: string): UploadContext['turn'] {
    const { contexts, serviceNow = Date.now } = this.needs;
    const context = contexts.get(taskId);
    if (!context) return undefined;
    const { id = taskId, at = 0 } = context.turn ?? {};
    const turn = { id, at: Math.max(at + 1, Math.round(serviceNow())) };
    contexts.keep(taskId, { ...context, turn });
    return turn;
  }

  /** The upload may have waited for days, with all others of a folder that nobody has looked into. */
  private async assertNothingNewer({ taskId, fileName }: UploadTaskInput, pdirKey: string): Promise<void> {
    const { replacing, input } = this.needs.contexts.get(taskId) ?? {};
    if (replacing || input?.fileExistOption !== 1 || input.nativeEditFileId || isForSafeBox(input)) return;
    const { chosenAt = Infinity } = input;
    if (Date.now() - chosenAt < freshFor) return;
    const savedAt = await this.needs.looks?.savedAt(pdirKey, fileName);
    if (!savedAt || !this.isSince(savedAt, input)) return;
    const file = await this.findFile(pdirKey, fileName, input);
    if (file?.sha && this.isSince(file.modifyTime, input) && !this.isOwn(file)) throw savedElsewhere();
  }

  /** An upload of this list has brought what it holds. */
  private isOwn({ sha }: Pick<DiskItem, 'sha'>): boolean {
    return [...this.needs.contexts.entries()].some(([, { fileSha }]) => fileSha === sha);
  }

  /** The service has a clock of its own. */
  private isSince(time: number, { chosenAt = Infinity }: UploadIntent): boolean {
    const { serviceNow = Date.now } = this.needs;
    return time > chosenAt + serviceNow() - Date.now();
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
