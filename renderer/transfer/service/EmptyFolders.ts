/*
 * Makes the cloud folders of an upload that hold no files, several at a time. `create` starts
 * workers that share one list; on a pause the rest of it is put into `held`, from where `resume`
 * starts it again. A folder that fails gets a context and a failed row, unless the intake was
 * canceled.
 */
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { errorMessageOf } from '../model/errors';
import type { UploadIntent, UploadTaskInput } from '../model/records';
import { newTaskId } from '../model/taskIds';
import { transferActions } from '../transferSlice';
import { displayNameOf } from '../upload/uploadNames';
import type { EmptyFolders as Contract, IntakeWatch, TransferParts } from './parts';
import { inputOf } from './UploadIntake';

const log = createLogger('TransferService');

const atOnce = 8;

interface Held {
  intent: UploadIntent;
  batchId: string;
  relDirs: string[];
}

/** Folders without files have no task. Only one that can't be made is shown, so that it can be tried again. */
export class EmptyFolders implements Contract {
  private held: Held[] = [];

  constructor(private readonly parts: TransferParts) {}

  create(intent: UploadIntent, batchId: string, relDirs: string[], watch: IntakeWatch): void {
    // A copy, since the workers take entries out of it and the caller's list must stay whole.
    const left = [...relDirs];
    const worker = async () => {
      while (left.length && !watch.isCanceled()) {
        if (watch.isPaused()) {
          // The first worker to see the pause takes the whole rest, so the others find the list
          // empty and stop. Folders already being made run to their end.
          this.held.push({ intent, batchId, relDirs: left.splice(0) });
          return;
        }
        // No wait lies between the length check and this `shift`, so another worker can't have
        // taken the last entry.
        await this.createOne(intent, batchId, left.shift()!, watch);
      }
    };
    // For 20 folders 8 workers start, for 3 only 3. Nobody waits for them here.
    for (let i = 0; i < Math.min(atOnce, relDirs.length); i++) void worker();
  }

  resume(watch: IntakeWatch): void {
    // `held` is emptied before anything starts. If the watch is still paused, `create` puts the
    // folders back there at once, and they aren't met again in this loop.
    for (const { intent, batchId, relDirs } of this.held.splice(0))
      this.create(intent, batchId, relDirs, watch);
  }

  forget(): void {
    this.held = [];
  }

  /** How the way to such a folder is asked for. */
  inputFor(taskId: string, intent: UploadIntent, relDir: string, batchId: string): UploadTaskInput {
    const task = { taskId, displayName: '', fileName: '', createdAt: Date.now() };
    return inputOf(task, intent, '', intent.ppdirKey, { relDir, dirBatchId: batchId });
  }

  private async createOne(
    intent: UploadIntent,
    batchId: string,
    relDir: string,
    watch: IntakeWatch,
  ): Promise<void> {
    const { core, folders, intake, uploadReports } = this.parts;
    const { pdirKey, ppdirKey, targetPath } = intent;
    try {
      await folders.ensureCloudDirPath(this.inputFor('', intent, relDir, batchId), relDir, {
        pdirKey,
        ppdirKey,
      });
    } catch (error) {
      log.error('[TransferService] create empty upload folder failed:', relDir, error);
      // After a cancel the failure is logged, but no row appears.
      if (watch.isCanceled()) return;
      const taskId = newTaskId();
      // `a/b/c` gives `c`; without a slash the index is -1 and the whole name is taken.
      const fileName = displayNameOf(intent, relDir.slice(relDir.lastIndexOf('/') + 1));
      const errorMessage = errorMessageOf(error) || translate('创建文件夹失败');
      // Kept before the row is shown, so that a retry from the row finds its context.
      // `emptyDirOnly` marks that there is no file to send.
      intake.keepContext(taskId, {
        input: intent,
        filePath: '',
        relDir,
        dirBatchId: batchId,
        emptyDirOnly: true,
      });
      const state = { status: 'failed', errorMessage, isDir: true } as const;
      core.dispatch(
        transferActions.taskUpserted(
          intake.makeUploadSnapshot(taskId, fileName, state, undefined, targetPath, pdirKey),
        ),
      );
      uploadReports.notifyUploadFailedOnce({
        taskId,
        pdirKey,
        ppdirKey,
        fileName,
        fileSize: 0,
        stage: 'dir_create',
        errorMessage,
      });
    }
  }
}
