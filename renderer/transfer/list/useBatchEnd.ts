import { useEffect, useEffectEvent, useState } from 'react';
import { BatchWatch } from './BatchWatch';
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
  /** A new object for each batch, so that each has its whole minute. */
  const [success, setSuccess] = useState<object>();
  const [watch] = useState(() => new BatchWatch());
  const look = useEffectEvent(() => {
    if (model.hasRunningTasks) setSuccess(undefined);
    const last = watch.look(model, hasFailed);
    if (!last) return;
    setSuccess({});
    onEnd(last);
  });
  useEffect(() => look(), [model, hasFailed]);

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
