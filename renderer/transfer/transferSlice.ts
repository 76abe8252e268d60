import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../common/transferTask';
import { authActions } from '../foundation/account/authSlice';
import { plain, without } from '../foundation/store/reducerTools';
import { upsertTransferTask, upsertTransferTasks } from './upsertTransferTask';

export type TransferBucket = 'uploads' | 'downloads' | 'offline';

type TransferLists = Record<TransferBucket, TransferTaskSnapshot[]>;

export interface TransferState extends TransferLists {
  /** Uploads that were announced and have no task yet, so that they count from the moment they were picked. */
  pendingUploadCount: number;
}

const initialState: TransferState = { uploads: [], downloads: [], offline: [], pendingUploadCount: 0 };

function transferBucketOf({ kind, direction }: TransferTaskSnapshot): TransferBucket {
  if (kind !== 'normal') return 'offline';
  return direction === 'upload' ? 'uploads' : 'downloads';
}

function expectUploads(state: TransferState, more: number): void {
  state.pendingUploadCount = Math.max(0, state.pendingUploadCount + more);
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
    taskUpserted(state, { payload }: PayloadAction<TransferTaskSnapshot>) {
      const bucket = transferBucketOf(payload);
      if (upsertTransferTask(state[bucket], payload) && bucket === 'uploads') expectUploads(state, -1);
    },
    tasksUpserted(state, { payload }: PayloadAction<TransferTaskSnapshot[]>) {
      for (const bucket of ['uploads', 'downloads', 'offline'] as const) {
        const tasks = payload.filter(task => transferBucketOf(task) === bucket);
        if (!tasks.length) continue;
        const inserted = upsertTransferTasks(state[bucket], tasks);
        if (bucket === 'uploads') expectUploads(state, -inserted);
      }
    },
    batchUploadExpected(state, { payload }: PayloadAction<number>) {
      expectUploads(state, payload);
    },
    /** The only way for a finished download back into the queue. */
    downloadTasksRestarted(state, { payload }: PayloadAction<string[]>) {
      const restarted = new Set(payload);
      plain(state.downloads).forEach((task, at) => {
        if (!restarted.has(task.id) || !isTerminalTransferStatus(task.status)) return;
        state.downloads[at] = { ...task, status: 'queued', errorMessage: null, completedAt: undefined };
      });
    },
    taskRemoved(state, { payload }: PayloadAction<{ id: string; bucket: TransferBucket }>) {
      state[payload.bucket] = without(state[payload.bucket], [payload.id], task => task.id);
    },
    tasksRemoved(state, { payload }: PayloadAction<{ ids: string[]; bucket: TransferBucket }>) {
      state[payload.bucket] = without(state[payload.bucket], payload.ids, task => task.id);
    },
    bucketCleared(state, { payload }: PayloadAction<TransferBucket>) {
      state[payload] = [];
    },
    reset: () => initialState,
    hydrate: (_state, { payload }: PayloadAction<TransferLists>) => ({ ...initialState, ...payload }),
  },
  extraReducers: builder =>
    builder
      .addCase(authActions.loginFulfilled, () => initialState)
      .addCase(authActions.loggedOut, () => initialState),
});

export const transferActions = slice.actions;
export const transferReducer = slice.reducer;
