import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { GuardDecision, UpdatePolicy } from '../../common/updatePolicy';
import { patch } from '../foundation/store/reducerTools';

/** How long an old policy may stand in for the service. */
export interface OfflineGraceState {
  lastPolicy: UpdatePolicy | null;
  lastCheckTs: number | null;
  channel: string;
}

export interface VersionState {
  policy: UpdatePolicy | null;
  lastReportTs: number | null;
  reportStatus: 'idle' | 'reporting' | 'success' | 'failed';
  policyStatus: 'idle' | 'loading' | 'success' | 'failed';
  offlineGraceState: OfflineGraceState;
  guardDecision: GuardDecision | null;
}

const initialState: VersionState = {
  policy: null,
  lastReportTs: null,
  reportStatus: 'idle',
  policyStatus: 'idle',
  offlineGraceState: { lastPolicy: null, lastCheckTs: null, channel: 'canary' },
  guardDecision: null,
};

declare module '../foundation/store/appState' {
  interface AppState {
    version: VersionState;
  }
}

const slice = createSlice({
  name: 'version',
  initialState,
  reducers: {
    policyLoadStarted(state) {
      state.policyStatus = 'loading';
    },
    policyLoadSucceeded(state, { payload }: PayloadAction<UpdatePolicy>) {
      state.policyStatus = 'success';
      state.policy = payload;
      state.offlineGraceState.lastPolicy = payload;
      state.offlineGraceState.lastCheckTs = payload.serverTime;
    },
    policyLoadFailed(state) {
      state.policyStatus = 'failed';
    },
    offlineGraceUpdated(state, { payload }: PayloadAction<Partial<OfflineGraceState>>) {
      patch(state.offlineGraceState, payload);
    },
    reportStarted(state) {
      state.reportStatus = 'reporting';
    },
    reportSucceeded(state, { payload }: PayloadAction<number>) {
      state.reportStatus = 'success';
      state.lastReportTs = payload;
    },
    reportFailed(state) {
      state.reportStatus = 'failed';
    },
    guardDecisionResolved(state, { payload }: PayloadAction<GuardDecision>) {
      state.guardDecision = payload;
    },
    reset: () => initialState,
  },
});

export const versionActions = slice.actions;
export const versionReducer = slice.reducer;
