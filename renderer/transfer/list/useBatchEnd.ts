import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { TransferRowModel, TransferViewModel } from './model/records';

/** In milliseconds. */
const successTime = 60_000;
const successTimeOfEmptyList = 30_000;

/**
 * Tells when the last task is finished and none has failed, with the row that was finished last. For a minute after it
 * the answer is true, unless something new begins.
 */
export function useBatchEnd(
  model: TransferViewModel,
  hasFailed: boolean,
  onEnd: (last: TransferRowModel) => void,
): boolean {
  const { hasActiveTasks, hasRunningTasks, finishedCount } = model;
  /** A new object for each batch, so that each has its whole minute. */
  const [success, setSuccess] = useState<object>();
  const wasActive = useRef(hasActiveTasks);
  const finishedBefore = useRef(finishedCount);
  // For a moment, finished files and their folders are neither active nor among the completed ones.
  const isSettling =
    !hasActiveTasks &&
    model.allTasks.some(({ raw, actionsKind }) => raw.status !== 'completed' && actionsKind !== 'failed');

  const look = useEffectEvent(() => {
    if (hasRunningTasks) setSuccess(undefined);
    const hasEnded = wasActive.current && !hasActiveTasks;
    if (hasEnded && isSettling && !hasFailed) return;
    // The last one may also have been canceled or removed.
    const hasFinished = finishedCount > finishedBefore.current;
    wasActive.current = hasActiveTasks;
    finishedBefore.current = finishedCount;
    const [last] = model.completed;
    if (!hasEnded || hasFailed || !hasFinished || !last) return;
    setSuccess({});
    onEnd(last);
  });
  useEffect(() => look(), [finishedCount, hasActiveTasks, hasRunningTasks, hasFailed, isSettling]);

  const isEmpty = success !== undefined && model.allTasks.length === 0;
  useEffect(() => {
    if (!success) return;
    const timer = setTimeout(setSuccess, successTime, undefined);
    return () => clearTimeout(timer);
  }, [success]);
  useEffect(() => {
    if (!isEmpty) return;
    const timer = setTimeout(setSuccess, successTimeOfEmptyList, undefined);
    return () => clearTimeout(timer);
  }, [isEmpty]);
  return success !== undefined;
}
