import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { TransferRowModel, TransferViewModel } from './model/records';

/** In milliseconds. */
const successTime = 60_000;
const successTimeOfEmptyList = 30_000;

/**
 * Tells when the last task is finished and none has failed, with the row that was finished last. For a minute after it
 * the answer is true, unless something new begins.
 */
export function useBatchEnd(model: TransferViewModel, onEnd: (last: TransferRowModel) => void): boolean {
  const { allTasks, completed, hasActiveTasks, hasRunningTasks, hasFailedTasks } = model;
  /** A new object for each batch, so that each has its whole minute. */
  const [success, setSuccess] = useState<object>();
  const wasActive = useRef(hasActiveTasks);
  const completedBefore = useRef(completed.length);
  // For a moment, finished files and their folders are neither active nor among the completed ones.
  const isSettling =
    !hasActiveTasks &&
    allTasks.some(({ raw, actionsKind }) => raw.status !== 'completed' && actionsKind !== 'failed');

  const look = useEffectEvent(() => {
    if (hasRunningTasks) setSuccess(undefined);
    const hasEnded = wasActive.current && !hasActiveTasks;
    if (hasEnded && isSettling && !hasFailedTasks) return;
    // The last ones may also have been canceled or removed.
    const hasMore = completed.length > completedBefore.current;
    wasActive.current = hasActiveTasks;
    completedBefore.current = completed.length;
    if (!hasEnded || hasFailedTasks || !hasMore) return;
    setSuccess({});
    onEnd(completed[0]!);
  });
  useEffect(() => look(), [completed, hasActiveTasks, hasRunningTasks, hasFailedTasks, isSettling]);

  const isEmpty = allTasks.length === 0;
  useEffect(() => {
    if (!success) return;
    const timer = setTimeout(setSuccess, successTime, undefined);
    return () => clearTimeout(timer);
  }, [success]);
  useEffect(() => {
    if (!success || !isEmpty) return;
    const timer = setTimeout(setSuccess, successTimeOfEmptyList, undefined);
    return () => clearTimeout(timer);
  }, [success, isEmpty]);
  return success !== undefined;
}
