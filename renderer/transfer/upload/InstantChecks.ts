import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { UploadError } from '../model/errors';
import type {
  InstantUploadResult,
  UploadParams,
  UploadPrepareResult,
  UploadTarget,
  UploadTaskInput,
} from '../model/records';
import type { TransferParts } from '../parts';
import { targetDirMissingRets } from './CloudFolders';

export const isTargetGone = (error: unknown): boolean =>
  error instanceof UploadError && targetDirMissingRets.includes(error.ret);

type Content = Pick<UploadParams, 'fileSha' | 'fileSize'>;

/** Asks the service for a file: it has the content already, or grants its upload. */
export class InstantChecks {
  constructor(private readonly parts: TransferParts) {}

  /** A folder that this page made and somebody deleted is made anew, once. */
  async ask(
    input: UploadTaskInput,
    first: UploadTarget,
    content: Content,
    check: () => void,
    examined?: UploadTarget,
  ): Promise<{ target: UploadTarget; result: InstantUploadResult }> {
    const { folders, perf } = this.parts;
    let target = first;
    let result: InstantUploadResult;
    try {
      result = await this.askFor(input, target, content, check, examined);
    } catch (error) {
      if (!isTargetGone(error) || !target.cacheKey) throw error;
      folders.invalidateUploadTarget(target);
      target = await folders.ensureUploadTarget(input, check);
      result = await this.askFor(input, target, content, check, first);
    }
    check();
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
    const { intake, uploadReports } = this.parts;
    const { taskId, displayName, fileName, filePath, targetPath } = input;
    const completedSnapshot: TransferTaskSnapshot = intake.makeUploadSnapshot(
      taskId,
      displayName,
      { status: 'completed', totalBytes: fileSize, loadedBytes: fileSize },
      filePath,
      targetPath,
      pdirKey,
    );
    uploadReports.noteInstantUpload(completedSnapshot, {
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
    examined?: UploadTarget,
  ): Promise<InstantUploadResult> {
    const { deps, intake, edits, perf } = this.parts;
    const { taskId, fileName, filePath, fileExistOption = 2, safeToken } = input;
    const { pdirKey, ppdirKey } = target;
    const intent = intake.uploadContexts.get(taskId)?.input;
    const isOther = examined?.pdirKey !== pdirKey || examined.ppdirKey !== ppdirKey;
    if (intent?.nativeEditFileId && isOther) {
      check();
      const edited = { fileId: intent.nativeEditFileId, fileName, pdirKey, ppdirKey };
      await edits.assertNativeEditTarget(edited, filePath, intent.nativeEditLocalCopyId, check);
    }
    check();
    const startedAt = performance.now();
    const result = await deps.uploadService!.checkInstantUpload({
      ppdirKey,
      pdirKey,
      fileName,
      fileSize,
      fileMd5: '',
      fileSha,
      fileExistOption,
      extInfo: { batchId: '', batchIndex: 1, batchTotal: 1 },
      safeToken,
    });
    check();
    perf.record('upload', 'instantCheck', performance.now() - startedAt);
    return result;
  }
}
