import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import { failedWith } from '../model/failures';
import type { UploadContext, UploadIntent } from '../model/records';
import { newTaskId } from '../model/taskIds';
import type { TransferCore } from '../service/TransferCore';
import { transferActions } from '../transferSlice';
import type { CloudFolders } from './CloudFolders';
import type { UploadContexts } from './UploadContexts';
import type { UploadReports } from './UploadReports';
import { displayNameOf } from './uploadNames';
import { uploadRow } from './uploadRow';

interface Needs {
  core: TransferCore;
  contexts: UploadContexts;
  folders: CloudFolders;
  reports: UploadReports;
}

const log = createLogger('TransferService');

const atOnce = 8;

/** Whether all was canceled or paused since it was asked for. */
export interface IntakeWatch {
  isCanceled(): boolean;
  isPaused(): boolean;
}

interface Wanted {
  intent: UploadIntent;
  batchId: string;
  relDir: string;
}

/** Folders without files have no task. Only one that can't be made is shown, so that it can be tried again. */
export class EmptyFolders {
  private readonly unmade = new Set<Wanted>();
  private held: Wanted[] = [];

  constructor(private readonly needs: Needs) {
    needs.core.follow({ replaced: () => this.forget() });
  }

  create(intent: UploadIntent, batchId: string, relDirs: string[], watch: IntakeWatch): void {
    this.make(
      relDirs.map(relDir => ({ intent, batchId, relDir })),
      watch,
    );
  }

  resume(watch: IntakeWatch): void {
    this.make(this.held.splice(0), watch);
  }

  /** What a pause has held back is not made any more. */
  forget(): void {
    this.held = [];
    this.unmade.clear();
  }

  /** Rows for the next run, of folders that aren't made yet. They aren't in the store. */
  noteUnmade(): TransferTaskSnapshot[] {
    return Array.from(this.unmade, folder => {
      const { row, context } = this.describe(folder);
      this.needs.contexts.store(row.id, context);
      return row;
    });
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
    const { core, folders, contexts, reports } = this.needs;
    const { intent, batchId, relDir } = folder;
    const { pdirKey, ppdirKey } = intent;
    try {
      await folders.ensureCloudDirPath({ ...intent, dirBatchId: batchId }, relDir, { pdirKey, ppdirKey });
    } catch (error) {
      log.error('[TransferService] create empty upload folder failed:', displayNameOf(intent, relDir), error);
      if (watch.isCanceled()) return;
      const why = failedWith(error, 'cloud-folder/not-made');
      const { row, context } = this.describe(folder, { status: 'failed', ...why });
      const { id: taskId, name: fileName } = row;
      contexts.keep(taskId, context);
      core.dispatch(transferActions.taskUpserted(row));
      reports.notifyUploadFailedOnce({
        taskId,
        pdirKey,
        ppdirKey,
        fileName,
        fileSize: 0,
        stage: 'dir_create',
        ...why,
      });
    }
  }

  private describe(
    { intent, batchId, relDir }: Wanted,
    state: Partial<TransferTaskSnapshot> = {},
  ): { row: TransferTaskSnapshot; context: UploadContext } {
    const name = displayNameOf(intent, relDir.slice(relDir.lastIndexOf('/') + 1));
    return {
      row: uploadRow(intent, '', { id: newTaskId(), name, isDir: true, ...state }),
      context: { input: intent, filePath: '', relDir, dirBatchId: batchId, emptyDirOnly: true },
    };
  }
}
