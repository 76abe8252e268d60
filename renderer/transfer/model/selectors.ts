import { createSelector } from '@reduxjs/toolkit';
import type { TransferTaskStatus } from '../../../common/transferTask';
import type { AppState } from '../../foundation/store/appState';

const active: readonly TransferTaskStatus[] = ['preparing', 'running', 'queued', 'paused'];
const failed: readonly TransferTaskStatus[] = ['failed', 'canceled'];

export const isStoppedStatus = (status: TransferTaskStatus): boolean =>
  status === 'completed' || status === 'failed' || status === 'canceled' || status === 'paused';

export const selectUploads = ({ transfer }: AppState) => transfer.uploads;
export const selectDownloads = ({ transfer }: AppState) => transfer.downloads;
export const selectOfflineTasks = ({ transfer }: AppState) => transfer.offline;
export const selectPendingUploadCount = ({ transfer }: AppState) => transfer.pendingUploadCount;

export const selectCompletedUploads = createSelector(selectUploads, uploads =>
  uploads.filter(({ status }) => status === 'done' || status === 'completed'),
);

const selectAllTasks = createSelector(
  selectUploads,
  selectDownloads,
  selectOfflineTasks,
  // With tens of thousands of tasks, `flat` would take longer than all that is made of them.
  (uploads, downloads, offline) => uploads.concat(downloads, offline),
);

export const selectActiveTransferCount = createSelector(
  selectAllTasks,
  tasks => tasks.filter(task => !task.isDir && active.includes(task.status)).length,
);

export const selectTotalActiveTransferCount = (state: AppState) =>
  selectActiveTransferCount(state) + selectPendingUploadCount(state);

export const selectHasFailedTransfers = createSelector(selectAllTasks, tasks =>
  tasks.some(task => failed.includes(task.status)),
);
