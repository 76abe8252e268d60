import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { DownloadTaskInput, MadeFolder, UploadContext } from '../model/records';
import type { TransferRecovery as Contract, TransferParts } from '../parts';

const isSha = /^[\da-f]{40}$/i;

/** Goes on with what an earlier run has left. */
export class TransferRecovery implements Contract {
  constructor(private readonly parts: TransferParts) {}

  hydrateContexts(
    uploads: Map<string, UploadContext>,
    downloads: Map<string, DownloadStartInput>,
    pending: Map<string, DownloadTaskInput>,
    uploadFolders = new Map<string, MadeFolder>(),
  ): void {
    const { core, folders, intake, downloads: own } = this.parts;
    folders.restore(uploadFolders);
    for (const [id, context] of uploads) intake.uploadContexts.set(id, context);
    for (const [id, context] of downloads) own.downloadContexts.set(id, context);
    for (const [id, input] of pending) own.downloadPendingInputs.set(id, input);
    own.restoredDownloads.clear();
    for (const task of core.getTransferStateView()?.downloads ?? []) {
      const { id, isDir, status, loadedBytes, localFilePath, downloadTargetAssigned } = task;
      // Older lists don't say it.
      const hasTarget =
        downloadTargetAssigned ?? (status === 'completed' || own.downloadContexts.has(id) || loadedBytes > 0);
      const canResume = hasTarget && !isDir && localFilePath !== undefined;
      own.restoredDownloads.set(id, {
        paused: status === 'paused',
        ...(canResume && {
          resumeLocalFilePath: localFilePath,
          downloadOverwriteIdentity: task.downloadOverwriteIdentity,
          downloadCheckpointVersion: task.downloadCheckpointVersion,
        }),
      });
    }
  }

  /** Only what surely continues where it was; the rest waits for its user. */
  async resumeAfterQuit(uploadIds: string[], downloadIds: string[]): Promise<void> {
    const { core, downloads, downloadRetries, deps } = this.parts;
    if (!deps.platform.runtime.is('desktop')) return;
    const state = core.getTransferStateView();
    if (!state) return;
    const [wantedUploads, wantedDownloads] = [new Set(uploadIds), new Set(downloadIds)];
    const uploads = state.uploads.filter(task => wantedUploads.has(task.id) && this.canResumeUpload(task));
    if (uploads.length) await this.parts.requeue.requeueUploads(uploads, 'quit');
    for (const task of state.downloads) {
      if (!wantedDownloads.has(task.id) || !this.canResumeDownload(task)) continue;
      downloads.quitDownloadIds.add(task.id);
      if (!downloadRetries.requeuePersistedDownload(task.id, 'failed'))
        downloads.quitDownloadIds.delete(task.id);
    }
  }

  private canResumeUpload({
    id,
    status,
    kind,
    isDir,
    parentId,
    nativeEditFileId,
  }: TransferTaskSnapshot): boolean {
    const { intake, uploadScheduler } = this.parts;
    const context = intake.uploadContexts.get(id);
    if (status !== 'failed' || kind !== 'normal' || isDir || parentId || nativeEditFileId || !context)
      return false;
    const { input, relDir, scanFailed, fileSha = '' } = context;
    return (
      uploadScheduler.getTaskStatus(id) === undefined &&
      !relDir &&
      !scanFailed &&
      !input.nativeEditFileId &&
      !input.wasSafeBox &&
      !input.safeToken &&
      input.fileExistOption !== 1 &&
      isSha.test(fileSha)
    );
  }

  private canResumeDownload({ id, status, kind, isDir = false, parentId }: TransferTaskSnapshot): boolean {
    const { downloads, scheduler } = this.parts;
    const input = downloads.downloadPendingInputs.get(id);
    if (status !== 'failed' || kind !== 'normal' || parentId || !input) return false;
    if (scheduler?.getTaskStatus(id) !== undefined) return false;
    if (input.parentTaskId || input.overwrite || (input.source && input.source.type !== 'disk')) return false;
    if (isDir || input.item.isDir) return isDir && input.item.isDir;
    const restored = downloads.restoredDownloads.get(id);
    return Boolean(
      input.item.size > 0 &&
        !downloads.downloadContexts.get(id)?.overwrite &&
        restored?.resumeLocalFilePath &&
        restored.downloadCheckpointVersion &&
        !restored.downloadOverwriteIdentity,
    );
  }
}
