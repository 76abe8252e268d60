import { createSelector } from '@reduxjs/toolkit';
import type { TransferTaskStatus } from '../../common/transferTask';
import { type AppState, useAppSelector } from '../foundation/store/appState';

const active: readonly TransferTaskStatus[] = ['preparing', 'running', 'queued', 'paused'];
const failed: readonly TransferTaskStatus[] = ['failed', 'canceled'];

const selectTransferBadge = createSelector(
  ({ transfer }: AppState) => transfer.uploads,
  ({ transfer }: AppState) => transfer.downloads,
  ({ transfer }: AppState) => transfer.offline,
  ({ transfer }: AppState) => transfer.pendingUploadCount,
  (uploads, downloads, offline, pendingUploadCount) => {
    const tasks = [...uploads, ...downloads, ...offline];
    return {
      hasFailedTasks: tasks.some(task => failed.includes(task.status)),
      totalActiveCount:
        pendingUploadCount + tasks.filter(task => !task.isDir && active.includes(task.status)).length,
    };
  },
);

/** What moves now, and whether something went wrong. */
export const useTransferBadge = () => useAppSelector(selectTransferBadge);
