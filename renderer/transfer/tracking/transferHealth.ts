import type { TransferServiceDeps } from '../serviceDeps';

type Listeners = Required<
  Pick<
    TransferServiceDeps,
    | 'onAttemptStarted'
    | 'onAttemptResult'
    | 'onAttemptCancelled'
    | 'onBatchSettled'
    | 'onIntentFailed'
    | 'onTaskDismissed'
  >
>;

/** Keeps account of how transfers fare. Nothing is kept yet. */
export const transferHealth: Listeners = {
  onAttemptStarted() {},
  onAttemptResult() {},
  onAttemptCancelled() {},
  onBatchSettled() {},
  onIntentFailed() {},
  onTaskDismissed() {},
};
