import { createSelector } from '@reduxjs/toolkit';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import type { AppState } from '../../foundation/store/appState';

const active: readonly TransferTaskStatus[] = ['preparing', 'running', 'queued', 'paused'];
const failed: readonly TransferTaskStatus[] = ['failed', 'canceled'];

export const isStoppedStatus = (status: TransferTaskStatus): boolean =>
  status === 'completed' || status === 'failed' || status === 'canceled' || status === 'paused';

export const selectTransfers = ({ transfer }: AppState) => transfer;
export const selectUploads = ({ transfer }: AppState) => transfer.uploads;
export const selectDownloads = ({ transfer }: AppState) => transfer.downloads;
export const selectOfflineTasks = ({ transfer }: AppState) => transfer.offline;
export const selectPendingUploadCount = ({ transfer }: AppState) => transfer.pendingUploadCount;

export const selectCompletedUploads = createSelector(selectUploads, uploads =>
  uploads.filter(({ status }) => status === 'done' || status === 'completed'),
);

/** Looks only at the lists that have changed: with tens of thousands of tasks, each look counts. */
const overLists = <Answer>(look: (tasks: readonly TransferTaskSnapshot[]) => Answer) =>
  [selectUploads, selectDownloads, selectOfflineTasks].map(select => createSelector(select, look));

export const selectActiveTransferCount = createSelector(
  overLists(tasks =>
    tasks.reduce((count, task) => (!task.isDir && active.includes(task.status) ? count + 1 : count), 0),
  ),
  (...counts) => counts.reduce((sum, count) => sum + count, 0),
);

export const selectTotalActiveTransferCount = (state: AppState) =>
  selectActiveTransferCount(state) + selectPendingUploadCount(state);

export const selectHasFailedTransfers = createSelector(
  overLists(tasks => tasks.some(task => failed.includes(task.status))),
  (...answers) => answers.includes(true),
);
