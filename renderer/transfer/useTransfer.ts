import { useMemo } from 'react';
import { shallowEqual } from 'react-redux';
import type { DownloadStartInput } from '../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import { useService } from '../foundation/container/useService';
import { action, methods, useActions, useWithData } from '../foundation/network/useActions';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { usePlatform } from '../foundation/platform/usePlatform';
import { useAppSelector } from '../foundation/store/appState';
import type { DownloadTaskInput, UploadIntent } from './model/records';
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

  const nativeEditCopies = useMemo(() => nativeEditCopiesOf(nativeOpen, transfers), [nativeOpen, transfers]);
  const actions = useActions(transferActions, transfers, instant, shell);
  return useWithData(actions, {
    uploads,
    downloads,
    offline,
    activeCount,
    pendingUploadCount,
    nativeEditCopies,
  });
}

const transferActions = (
  transfers: TransferService,
  instant: InstantUploadService,
  shell: PlatformAdapter['shell'],
) => ({
  download: action((input: DownloadStartInput) => transfers.addDownload(input)),
  uploadFiles: action((intent: UploadIntent) => transfers.addUpload(intent)),
  uploadChecked: action((intent: UploadIntent & { filePaths: string[] }) =>
    transfers.addCheckedUpload(intent),
  ),
  ...methods(transfers, ['scheduleDownload']),
  ...methods(instant, ['checkInstantUpload', 'checkInstantUploadBatch']),

  ...methods(
    transfers,
    [
      'cancelUpload',
      'pause',
      'resume',
      'cancel',
      'removeTask',
      'retryUpload',
      'retryDownload',
      'retryAllFailed',
      'clearAllFailed',
      'clearAllCompleted',
      'startAll',
      'pauseAll',
      'cancelAll',
      'startSelected',
      'pauseSelected',
      'cancelSelected',
      'clearSelected',
      'stopOfflinePolling',
    ],
    withoutNetwork,
  ),

  submitOfflineBt: action((submission: OfflineBtSubmission) => transfers.submitOfflineBtTask(submission)),
  ...methods(transfers, [
    'parseOfflineTorrent',
    'parseOfflineUrl',
    'loadOfflineTasks',
    'removeOfflineTask',
    'startOfflinePolling',
  ]),

  openLocalFile: action(async (path: string) => shell.openPath(path), withoutNetwork),
  openInFolder: action(async (path: string) => shell.showItemInFolder(path), withoutNetwork),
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
