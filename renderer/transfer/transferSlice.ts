import { createSlice, original, type PayloadAction } from '@reduxjs/toolkit';
import { maskFileName } from '../../common/maskFileName';
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../common/transferTask';
import { authActions } from '../foundation/account/authSlice';
import { without } from '../foundation/store/reducerTools';
import { noFailure } from './model/failures';
import type { TransferDirection } from './model/records';
import { upsertTransferTasks } from './upsertTransferTask';

export type TransferBucket = 'uploads' | 'downloads' | 'offline';

export const bucketOf = (direction: TransferDirection) => (direction === 'upload' ? 'uploads' : 'downloads');

type TransferLists = Record<TransferBucket, TransferTaskSnapshot[]>;

export interface TransferState extends TransferLists {
  /** Uploads that were announced and have no task yet, so that they count from the moment they were picked. */
  pendingUploadCount: number;
}

const initialState: TransferState = { uploads: [], downloads: [], offline: [], pendingUploadCount: 0 };

function transferBucketOf({ kind, direction }: TransferTaskSnapshot): TransferBucket {
  return kind === 'normal' ? bucketOf(direction) : 'offline';
}

function expectUploads(state: TransferState, more: number): void {
  state.pendingUploadCount = Math.max(0, state.pendingUploadCount + more);
}

function upsert(state: TransferState, bucket: TransferBucket, tasks: TransferTaskSnapshot[]): void {
  state[bucket] = state[bucket].slice();
  const inserted = upsertTransferTasks(state[bucket], tasks);
  if (bucket === 'uploads') expectUploads(state, -inserted);
}

function remove(state: TransferState, bucket: TransferBucket, ids: string[]): void {
  state[bucket] = without(state[bucket], ids, task => task.id);
}

/**
 * Changes a copy of the state and not a draft: of every draft that ends, each task would be looked at, which takes ten
 * times as long as the copy. What is frozen is taken as it is.
 */
function changed(state: TransferState, change: (copy: TransferState) => void): TransferState {
  const copy = { ...original(state)! };
  change(copy);
  return Object.freeze(copy);
}

declare module '../foundation/store/appState' {
  interface AppState {
    transfer: TransferState;
  }
}

const slice = createSlice({
  name: 'transfer',
  initialState,
  reducers: {
    taskUpserted: (state, { payload }: PayloadAction<TransferTaskSnapshot>) =>
      changed(state, copy => upsert(copy, transferBucketOf(payload), [payload])),
    tasksUpserted: (state, { payload }: PayloadAction<TransferTaskSnapshot[]>) =>
      changed(state, copy => {
        for (const bucket of ['uploads', 'downloads', 'offline'] as const) {
          const tasks = payload.filter(task => transferBucketOf(task) === bucket);
          if (tasks.length) upsert(copy, bucket, tasks);
        }
      }),
    batchUploadExpected(state, { payload }: PayloadAction<number>) {
      expectUploads(state, payload);
    },
    /** The only way for a finished download back into the queue. */
    downloadTasksRestarted: (state, { payload }: PayloadAction<string[]>) =>
      changed(state, copy => {
        const restarted = new Set(payload);
        copy.downloads = copy.downloads.map(task =>
          restarted.has(task.id) && isTerminalTransferStatus(task.status)
            ? { ...task, ...noFailure, status: 'queued', completedAt: undefined }
            : task,
        );
      }),
    taskRemoved: (state, { payload }: PayloadAction<{ id: string; bucket: TransferBucket }>) =>
      changed(state, copy => remove(copy, payload.bucket, [payload.id])),
    tasksRemoved: (state, { payload }: PayloadAction<{ ids: string[]; bucket: TransferBucket }>) =>
      changed(state, copy => remove(copy, payload.bucket, payload.ids)),
    /** These files and folders lie in the safe box now, whose names are nobody else's business. */
    uploadsMasked: (state, { payload }: PayloadAction<{ keys: string[]; targetPath: string }>) =>
      changed(state, copy => {
        const hidden = new Set(payload.keys);
        const isHidden = ({ status, targetFileId = '', targetDirKey = '' }: TransferTaskSnapshot) =>
          status === 'completed' && (hidden.has(targetFileId) || hidden.has(targetDirKey));
        const { targetPath } = payload;
        copy.uploads = copy.uploads.map(task =>
          isHidden(task) ? { ...task, name: maskFileName(task.name), localFilePath: '', targetPath } : task,
        );
        // The service alone knows which of its own downloads lie there, and names the others again.
        copy.offline = copy.offline.map(task =>
          task.status === 'completed' ? { ...task, name: maskFileName(task.name) } : task,
        );
      }),
    /** All that the service lists, in place of what was known: a task that had ended may run again. */
    offlineTasksListed: (state, { payload }: PayloadAction<TransferTaskSnapshot[]>) =>
      changed(state, copy => {
        copy.offline = [];
        upsert(copy, 'offline', payload);
      }),
    reset: () => initialState,
    hydrate: (state, { payload }: PayloadAction<TransferLists>) =>
      changed(state, copy => Object.assign(copy, initialState, payload)),
  },
  extraReducers: builder =>
    builder
      .addCase(authActions.loginFulfilled, () => initialState)
      .addCase(authActions.loggedOut, () => initialState),
});

export const transferActions = slice.actions;
export const transferReducer = slice.reducer;
