import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { errorMessageOf } from '../model/errors';
import type { UploadContext, UploadIntent, UploadTaskInput } from '../model/records';
import { newTaskId } from '../model/taskIds';
import type { EmptyFolders as Contract, IntakeWatch, TransferParts } from '../parts';
import { transferActions } from '../transferSlice';
import { inputOf } from './UploadIntake';
import { displayNameOf } from './uploadNames';

const log = createLogger('TransferService');

const atOnce = 8;

interface Wanted {
  intent: UploadIntent;
  batchId: string;
  relDir: string;
}

/** Folders without files have no task. Only one that can't be made is shown, so that it can be tried again. */
export class EmptyFolders implements Contract {
  private readonly unmade = new Set<Wanted>();
  private held: Wanted[] = [];

  constructor(private readonly parts: TransferParts) {}

  create(intent: UploadIntent, batchId: string, relDirs: string[], watch: IntakeWatch): void {
    this.make(
      relDirs.map(relDir => ({ intent, batchId, relDir })),
      watch,
    );
  }

  resume(watch: IntakeWatch): void {
    this.make(this.held.splice(0), watch);
  }

  forget(): void {
    this.held = [];
    this.unmade.clear();
  }

  noteUnmade(): TransferTaskSnapshot[] {
    return Array.from(this.unmade, folder => {
      const { row, context } = this.describe(folder);
      this.parts.intake.persistUploadContext(row.id, context);
      return row;
    });
  }

  /** How the way to such a folder is asked for. */
  inputFor(taskId: string, intent: UploadIntent, relDir: string, batchId: string): UploadTaskInput {
    const task = { taskId, displayName: '', fileName: '', createdAt: Date.now() };
    return inputOf(task, intent, '', intent.ppdirKey, { relDir, dirBatchId: batchId });
  }

  private make(folders: Wanted[], watch: IntakeWatch): void {
    const left = [...folders];
    for (const folder of folders) this.unmade.add(folder);
    const worker = async () => {
      while (left.length && !watch.isCanceled()) {
        if (watch.isPaused()) {
          this.held.push(...left.splice(0));
          return;
        }
        const folder = left.shift()!;
        await this.makeOne(folder, watch);
        this.unmade.delete(folder);
      }
    };
    for (let i = 0; i < Math.min(atOnce, folders.length); i++) void worker();
  }

  private async makeOne(folder: Wanted, watch: IntakeWatch): Promise<void> {
    const { core, folders, intake, uploadReports } = this.parts;
    const { intent, batchId, relDir } = folder;
    const { pdirKey, ppdirKey } = intent;
    try {
      await folders.ensureCloudDirPath(this.inputFor('', intent, relDir, batchId), relDir, {
        pdirKey,
        ppdirKey,
      });
    } catch (error) {
      log.error('[TransferService] create empty upload folder failed:', relDir, error);
      if (watch.isCanceled()) return;
      const errorMessage = errorMessageOf(error) || translate('创建文件夹失败');
      const { row, context } = this.describe(folder, { status: 'failed', errorMessage });
      const { id: taskId, name: fileName } = row;
      intake.keepContext(taskId, context);
      core.dispatch(transferActions.taskUpserted(row));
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

  private describe(
    { intent, batchId, relDir }: Wanted,
    state: Partial<TransferTaskSnapshot> = {},
  ): { row: TransferTaskSnapshot; context: UploadContext } {
    const { pdirKey, targetPath } = intent;
    const name = displayNameOf(intent, relDir.slice(relDir.lastIndexOf('/') + 1));
    const all = { isDir: true, ...state };
    return {
      row: this.parts.intake.makeUploadSnapshot(newTaskId(), name, all, undefined, targetPath, pdirKey),
      context: { input: intent, filePath: '', relDir, dirBatchId: batchId, emptyDirOnly: true },
    };
  }
}
