import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { DownloadContexts } from '../download/DownloadContexts';
import type { DownloadRetries } from '../download/DownloadRetries';
import type { DownloadScheduler } from '../download/DownloadScheduler';
import type { DownloadTaskInput, MadeFolder, UploadContext } from '../model/records';
import type { CloudFolders } from '../upload/CloudFolders';
import type { UploadContexts } from '../upload/UploadContexts';
import type { UploadRequeue } from '../upload/UploadRequeue';
import type { UploadScheduler } from '../upload/UploadScheduler';
import type { TransferCore } from './TransferCore';

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  uploadContexts: UploadContexts;
  downloadContexts: DownloadContexts;
  folders: CloudFolders;
  requeue: UploadRequeue;
  downloadRetries: DownloadRetries;
  uploadScheduler: UploadScheduler;
  scheduler: DownloadScheduler;
}

const isSha = /^[\da-f]{40}$/i;

/** Goes on with what an earlier run has left. */
export class TransferRecovery {
  constructor(private readonly needs: Needs) {}

  hydrateContexts(
    uploads: Map<string, UploadContext>,
    downloads: Map<string, DownloadStartInput>,
    pending: Map<string, DownloadTaskInput>,
    uploadFolders = new Map<string, MadeFolder>(),
  ): void {
    const { core, folders, uploadContexts, downloadContexts: own } = this.needs;
    folders.restore(uploadFolders);
    uploadContexts.restore(uploads);
    for (const [id, context] of downloads) own.starts.set(id, context);
    for (const [id, input] of pending) own.pending.set(id, input);
    own.restored.clear();
    for (const task of core.getTransferStateView().downloads) {
      const { id, isDir, status, loadedBytes, localFilePath, downloadTargetAssigned } = task;
      // Older lists don't say it.
      const hasTarget =
        downloadTargetAssigned ?? (status === 'completed' || own.starts.has(id) || loadedBytes > 0);
      const canResume = hasTarget && !isDir && localFilePath !== undefined;
      own.restored.set(id, {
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
    const { platform, core, downloadContexts, downloadRetries, requeue } = this.needs;
    if (!platform.runtime.is('desktop')) return;
    const state = core.getTransferStateView();
    const [wantedUploads, wantedDownloads] = [new Set(uploadIds), new Set(downloadIds)];
    const uploads = state.uploads.filter(task => wantedUploads.has(task.id) && this.canResumeUpload(task));
    if (uploads.length) await requeue.requeue(uploads, 'quit');
    const downloads = state.downloads
      .filter(task => wantedDownloads.has(task.id) && this.canResumeDownload(task))
      .map(({ id }) => id);
    for (const id of downloads) downloadContexts.cutOff.add(id);
    for (const id of downloadRetries.requeuePersistedDownloads(downloads, 'failed'))
      downloadContexts.cutOff.delete(id);
  }

  private canResumeUpload({
    id,
    status,
    kind,
    isDir,
    parentId,
    nativeEditFileId,
  }: TransferTaskSnapshot): boolean {
    const { uploadContexts, uploadScheduler } = this.needs;
    const context = uploadContexts.get(id);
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
    const { downloadContexts, scheduler } = this.needs;
    const input = downloadContexts.pending.get(id);
    if (status !== 'failed' || kind !== 'normal' || parentId || !input) return false;
    if (scheduler.getTaskStatus(id) !== undefined) return false;
    if (input.parentTaskId || input.overwrite || (input.source && input.source.type !== 'disk')) return false;
    if (isDir || input.item.isDir) return isDir && input.item.isDir;
    const restored = downloadContexts.restored.get(id);
    return Boolean(
      input.item.size > 0 &&
        !downloadContexts.starts.get(id)?.overwrite &&
        restored?.resumeLocalFilePath &&
        restored.downloadCheckpointVersion &&
        !restored.downloadOverwriteIdentity,
    );
  }
}
