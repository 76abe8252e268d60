import { renameSync } from 'node:fs';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { createMainLogger } from '../../log/logger';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import { checkpointPathsOf, targetUnavailable } from './checkpointFiles';
import { checkpointVersionOf, sha1Of } from './checkpointVersion';
import type { DestinationCleanups } from './DestinationCleanups';
import type { DownloadRecord } from './DownloadRecord';
import type { DownloadTargets } from './DownloadTargets';
import type { DownloadTasks } from './DownloadTasks';
import { removePartialFiles } from './discardCheckpoint';
import { inspectCheckpoint } from './inspectCheckpoint';

const log = createMainLogger('download-service');

type EndEvent = Exclude<TransferEngineEvent, { type: 'process' }>;

interface Needs {
  targets: DownloadTargets;
  tasks: DownloadTasks;
  cleanups: DestinationCleanups;
  /** The same task on its new target, from what is there. */
  restart(record: DownloadRecord): void;
}

/** That something is at the target, and not what the cloud has. */
const takenCodes: ReadonlySet<number> = new Set([
  TransferErrorCode.VERIFY_SHA_MISMATCH,
  TransferErrorCode.VERIFY_SIZE_MISMATCH,
  TransferErrorCode.VERIFY_TARGET_CHANGED,
  TransferErrorCode.VERIFY_NO_FILE,
  TransferErrorCode.LOCAL_IO_DENIED,
]);

function isTaken(record: DownloadRecord, event: EndEvent): boolean {
  const { reconcileExisting, allowOverwrite, recordedDestination } = record;
  const mayMove = !allowOverwrite && !recordedDestination?.target.checkpointWork;
  return reconcileExisting && mayMove && event.type === 'fail' && takenCodes.has(event.error.ret);
}

/** Somebody else's file has the name of a download: the download goes on under the next free one. */
export class TakenNames {
  constructor(private readonly needs: Needs) {}

  /** Takes how the check of a target has ended. */
  async finish(record: DownloadRecord, event: EndEvent): Promise<void> {
    try {
      if (isTaken(record, event)) await this.moveOn(record);
      else this.needs.tasks.finish(record, event);
    } catch (error) {
      log.error('[download] could not go on beside another file:', error);
      this.needs.tasks.finish(record, event);
    }
  }

  /** Takes along what is there of it. Does nothing for a download that is stopped meanwhile. */
  private async moveOn(record: DownloadRecord): Promise<void> {
    const { targets, tasks, cleanups, restart } = this.needs;
    const { savePath, downloadInfo } = record.createParams;
    const { verifyingFile, wish, targetPath: takenPath, reuseTarget: hasBegun } = record;
    const isCurrent = () => tasks.isCurrent(record) && record.verifyingFile === verifyingFile;
    if ((await cleanups.at(takenPath)?.ready) === false) throw targetUnavailable();
    const checkpoint = hasBegun
      ? await inspectCheckpoint(savePath, downloadInfo, isCurrent, false)
      : undefined;
    if (!isCurrent()) return;
    if (hasBegun && !checkpoint) await removePartialFiles(record);
    if (!isCurrent()) return;

    record.wish = { ...wish, avoided: [...(wish.avoided ?? []), takenPath] };
    const { filename, targetPath } = targets.resolveTarget(record.wish);
    record.noteTarget(targetPath);
    if (checkpoint) {
      const places = checkpointPathsOf({ targetPath });
      for (const [at, { filePath }] of checkpoint.files.entries()) renameSync(filePath, places[at]!);
    }
    tasks.move(record, targetPath);
    record.createParams = { savePath, downloadInfo: { ...downloadInfo, filename } };
    record.requireExistingCheckpoint = checkpoint !== undefined;
    record.keepCheckpoint = false;
    const sha = sha1Of(downloadInfo) ?? '';
    const downloadCheckpointVersion = checkpointVersionOf(record, targetPath, downloadInfo.fileSize, sha);
    record.onMoved?.({ filename, targetPath, downloadCheckpointVersion });
    restart(record);
  }
}
