import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import { UploadError } from '../model/errors';
import type {
  InstantUploadResult,
  UploadParams,
  UploadPrepareResult,
  UploadTarget,
  UploadTaskInput,
} from '../model/records';
import { type CloudFolders, targetDirMissingRets } from './CloudFolders';
import type { EditUploads } from './EditUploads';
import type { InstantUploadService } from './InstantUploadService';
import type { Replacements } from './Replacements';
import type { UploadContexts } from './UploadContexts';
import type { UploadReports } from './UploadReports';
import { uploadRow } from './uploadRow';

export const isTargetGone = (error: unknown): boolean =>
  error instanceof UploadError && targetDirMissingRets.includes(error.ret);

interface Needs {
  uploadService: InstantUploadService;
  contexts: UploadContexts;
  folders: CloudFolders;
  edits: EditUploads;
  replacements: Replacements;
  reports: UploadReports;
  perf: TransferPerfReporter;
}

type Content = Pick<UploadParams, 'fileSha' | 'fileSize'>;

/** Asks the service for a file: it has the content already, or grants its upload. */
export class InstantChecks {
  /** Questions under way, by task. Each ends with true when the file is in the drive by it. */
  private readonly asking = new Map<string, Promise<boolean>>();

  constructor(private readonly needs: Needs) {}

  isAsking(taskId: string): boolean {
    return this.asking.has(taskId);
  }

  /** Waits for the answer if the service is being asked. True when the file is in the drive by it. */
  async waitForAnswer(taskId: string): Promise<boolean> {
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
    target: UploadTarget,
    fileSize: number,
    { fileId, fileMtime, fileCtime, filename: cloudName }: InstantUploadResult,
  ): UploadPrepareResult {
    const { taskId, displayName, fileName, filePath } = input;
    const { pdirKey, ppdirKey } = target;
    const completedSnapshot = uploadRow({ ...input, ...target }, filePath, {
      id: taskId,
      name: displayName,
      status: 'completed',
      totalBytes: fileSize,
      loadedBytes: fileSize,
      targetFileId: fileId,
    });
    this.needs.reports.noteInstantUpload(completedSnapshot, {
      taskId,
      pdirKey,
      ppdirKey,
      fileName,
      fileId,
      fileSize,
      fileMtime,
      fileCtime,
      cloudName,
      transferMode: 'instant',
    });
    return { instantSuccess: true, fileSize, completedSnapshot };
  }

  private async askFor(
    input: UploadTaskInput,
    { pdirKey, ppdirKey }: UploadTarget,
    { fileSha, fileSize }: Content,
    check: () => void,
  ): Promise<InstantUploadResult> {
    const { uploadService, edits, replacements, perf } = this.needs;
    const { taskId, fileName, safeToken } = input;
    const place = { fileName, pdirKey, ppdirKey };
    let startedAt = 0;
    const rules = edits.hasCopy(taskId) ? edits : replacements;
    const result = await rules.ask(taskId, place, check, question => {
      startedAt = performance.now();
      const answer = uploadService.checkInstantUpload({
        ...place,
        ...question,
        fileSize,
        fileMd5: '',
        fileSha,
        extInfo: { batchId: '', batchIndex: 1, batchTotal: 1 },
        safeToken,
      });
      const isThere = answer.then(
        ({ instantSuccess }) => instantSuccess,
        () => false,
      );
      this.asking.set(taskId, isThere);
      return answer.finally(() => this.asking.delete(taskId));
    });
    perf.record('upload', 'instantCheck', performance.now() - startedAt);
    return result;
  }
}
