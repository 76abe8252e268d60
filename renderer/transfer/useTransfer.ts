import { useMemo } from 'react';
import { shallowEqual } from 'react-redux';
import type { DownloadStartInput } from '../../common/transferInputs';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../common/transferTask';
import { useService } from '../foundation/container/useService';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { usePlatform } from '../foundation/platform/usePlatform';
import { useAppSelector } from '../foundation/store/appState';
import type {
  DownloadTaskInput,
  InstantUploadRequest,
  TransferDirection,
  UploadIntent,
} from './model/records';
import {
  selectActiveTransferCount,
  selectCompletedUploads,
  selectDownloads,
  selectOfflineTasks,
  selectPendingUploadCount,
  selectUploads,
} from './model/selectors';
import { nativeEditCopiesOf } from './nativeEditCopies';
import type { OfflineBtSubmission } from './offline/offlineRecords';
import { type TransferService, transferServiceToken } from './service/TransferService';
import { type InstantUploadService, uploadServiceToken } from './upload/InstantUploadService';

const noTasks: TransferTaskSnapshot[] = [];

/** What is done to tasks that are there, or on this machine, needs no network. */
const withoutNetwork = { skipNetworkCheck: true };

export type Transfer = ReturnType<typeof useTransfer>;

/**
 * Uploads and downloads as screens see and control them. Each action is {state, run, runOrThrow}. A screen that shows no
 * tasks passes `subscribeTasks` false and isn't drawn again with each progress.
 */
export function useTransfer({ subscribeTasks = true }: { subscribeTasks?: boolean } = {}) {
  const transfers = useService(transferServiceToken);
  const instant = useService(uploadServiceToken);
  const { shell, nativeOpen } = usePlatform();

  const uploads = useAppSelector(state => (subscribeTasks ? selectUploads(state) : noTasks));
  const downloads = useAppSelector(state => (subscribeTasks ? selectDownloads(state) : noTasks));
  const offline = useAppSelector(state => (subscribeTasks ? selectOfflineTasks(state) : noTasks));
  const activeCount = useAppSelector(state => (subscribeTasks ? selectActiveTransferCount(state) : 0));
  const pendingUploadCount = useAppSelector(state => (subscribeTasks ? selectPendingUploadCount(state) : 0));

  const calls = useMemo(
    () => ({
      ...startCalls(transfers, instant),
      ...taskCalls(transfers),
      ...bulkCalls(transfers),
      ...offlineCalls(transfers),
      ...localCalls(shell),
    }),
    [transfers, instant, shell],
  );
  const nativeEditCopies = useMemo(() => nativeEditCopiesOf(nativeOpen, transfers), [nativeOpen, transfers]);

  const transfer = {
    uploads,
    downloads,
    offline,
    activeCount,
    pendingUploadCount,
    nativeEditCopies,
    download: useAsyncAction(calls.download),
    scheduleDownload: useAsyncAction(calls.scheduleDownload),
    uploadFiles: useAsyncAction(calls.uploadFiles),
    uploadChecked: useAsyncAction(calls.uploadChecked),
    checkInstantUpload: useAsyncAction(calls.checkInstantUpload),
    checkInstantUploadBatch: useAsyncAction(calls.checkInstantUploadBatch),
    getUploadSnapshots: useAsyncAction(calls.getUploadSnapshots, withoutNetwork),
    cancelUpload: useAsyncAction(calls.cancelUpload, withoutNetwork),
    pause: useAsyncAction(calls.pause, withoutNetwork),
    resume: useAsyncAction(calls.resume, withoutNetwork),
    cancel: useAsyncAction(calls.cancel, withoutNetwork),
    removeTask: useAsyncAction(calls.removeTask, withoutNetwork),
    retryUpload: useAsyncAction(calls.retryUpload, withoutNetwork),
    retryDownload: useAsyncAction(calls.retryDownload, withoutNetwork),
    retryAllFailed: useAsyncAction(calls.retryAllFailed, withoutNetwork),
    clearAllFailed: useAsyncAction(calls.clearAllFailed, withoutNetwork),
    clearAllCompleted: useAsyncAction(calls.clearAllCompleted, withoutNetwork),
    startAll: useAsyncAction(calls.startAll, withoutNetwork),
    pauseAll: useAsyncAction(calls.pauseAll, withoutNetwork),
    cancelAll: useAsyncAction(calls.cancelAll, withoutNetwork),
    parseOfflineTorrent: useAsyncAction(calls.parseOfflineTorrent),
    parseOfflineUrl: useAsyncAction(calls.parseOfflineUrl),
    submitOfflineBt: useAsyncAction(calls.submitOfflineBt),
    loadOfflineTasks: useAsyncAction(calls.loadOfflineTasks),
    removeOfflineTask: useAsyncAction(calls.removeOfflineTask),
    startOfflinePolling: useAsyncAction(calls.startOfflinePolling),
    stopOfflinePolling: useAsyncAction(calls.stopOfflinePolling, withoutNetwork),
    openLocalFile: useAsyncAction(calls.openLocalFile, withoutNetwork),
    openInFolder: useAsyncAction(calls.openInFolder, withoutNetwork),
  };
  // The same object as long as everything in it is the same.
  return useMemo(() => transfer, Object.values(transfer));
}

const startCalls = (transfers: TransferService, instant: InstantUploadService) => ({
  download: (input: DownloadStartInput) => transfers.addDownload(input),
  scheduleDownload: async (inputs: DownloadTaskInput | DownloadTaskInput[]) =>
    transfers.scheduleDownload(inputs),
  uploadFiles: (intent: UploadIntent) => transfers.addUpload(intent),
  uploadChecked: (intent: UploadIntent & { filePaths: string[] }) => transfers.addCheckedUpload(intent),
  checkInstantUpload: (request: InstantUploadRequest) => instant.checkInstantUpload(request),
  checkInstantUploadBatch: (requests: InstantUploadRequest[]) => instant.checkInstantUploadBatch(requests),
});

const taskCalls = (transfers: TransferService) => ({
  getUploadSnapshots: async (taskIds: readonly string[]) => transfers.getUploadSnapshotsByIds(taskIds),
  cancelUpload: (taskId: string) => transfers.cancelUpload(taskId),
  pause: (taskId: string, direction: TransferDirection) => transfers.pause(taskId, direction),
  resume: (taskId: string, direction: TransferDirection) => transfers.resume(taskId, direction),
  cancel: (taskId: string) => transfers.cancel(taskId),
  removeTask: (taskId: string, direction: TransferDirection, seenAs: TransferTaskStatus) =>
    transfers.removeTask(taskId, direction, seenAs),
  retryUpload: (taskId: string) => transfers.retryUpload(taskId),
  retryDownload: (taskId: string) => transfers.retryDownload(taskId),
});

const bulkCalls = (transfers: TransferService) => ({
  retryAllFailed: (direction?: TransferDirection) => transfers.retryAllFailed(direction),
  clearAllFailed: async () => transfers.clearAllFailed(),
  clearAllCompleted: async () => transfers.clearAllCompleted(),
  startAll: (direction?: TransferDirection) => transfers.startAll(direction),
  pauseAll: (direction?: TransferDirection) => transfers.pauseAll(direction),
  cancelAll: (direction?: TransferDirection) => transfers.cancelAll(direction),
});

const offlineCalls = (transfers: TransferService) => ({
  parseOfflineTorrent: (localPath: string) => transfers.parseOfflineTorrent(localPath),
  parseOfflineUrl: (url: string) => transfers.parseOfflineUrl(url),
  submitOfflineBt: (submission: OfflineBtSubmission) => transfers.submitOfflineBtTask(submission),
  loadOfflineTasks: () => transfers.loadOfflineTasks(),
  removeOfflineTask: (taskId: string) => transfers.removeOfflineTask(taskId),
  startOfflinePolling: async () => transfers.startOfflinePolling(),
  stopOfflinePolling: async () => transfers.stopOfflinePolling(),
});

const localCalls = (shell: PlatformAdapter['shell']) => ({
  openLocalFile: async (path: string) => shell?.openPath(path),
  openInFolder: async (path: string) => shell?.showItemInFolder(path),
});

/** Drawn again only when an upload is finished or leaves the list. */
export const useCompletedUploads = () => useAppSelector(selectCompletedUploads, shallowEqual);

/** Several files and folders as one download. */
export function useScheduleDownloadSelection() {
  const transfers = useService(transferServiceToken);
  const schedule = useMemo(
    () => (items: DownloadTaskInput['item'][]) => transfers.scheduleDownloadSelection(items),
    [transfers],
  );
  return useAsyncAction(schedule, { trackState: false });
}
