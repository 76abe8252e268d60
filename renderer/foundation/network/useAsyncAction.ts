import { useMemo, useState } from 'react';
import { messageOf, NetworkOfflineError } from '../errors';
import { translate } from '../i18n/i18n';
import { getNetworkMonitor } from './networkMonitor';

export interface ActionState {
  status: 'idle' | 'pending' | 'fulfilled' | 'rejected';
  errorMessage?: string;
}

export interface AsyncActionOptions {
  /** Without it the state stays "idle", and the screen isn't drawn again. */
  trackState?: boolean;
  skipNetworkCheck?: boolean;
  /** Without a network the action quietly does nothing. */
  silent?: boolean;
}

/** A failure that only means that there is no network: the offline error, or a request without an answer. */
export const isOfflineError = (error: unknown): boolean =>
  error instanceof NetworkOfflineError || (error as { status?: unknown } | undefined)?.status === 0;

export type Action<Args extends unknown[], Result> = (...args: Args) => Promise<Result>;

/**
 * Runs an action of a screen and follows its state. `runOrThrow` fails with every failure, `run` only without a
 * network; whatever means that there is none becomes a `NetworkOfflineError`.
 */
export function useAsyncAction<Args extends unknown[], Result>(
  action: Action<Args, Result>,
  { trackState = true, skipNetworkCheck = false, silent = false }: AsyncActionOptions = {},
) {
  const [state, setState] = useState<ActionState>({ status: 'idle' });
  const runs = useMemo(
    () => makeRuns(action, { skipNetworkCheck, silent, show: trackState ? setState : () => {} }),
    [action, skipNetworkCheck, silent, trackState],
  );
  return useMemo(() => ({ state, ...runs }), [state, runs]);
}

interface RunOptions {
  skipNetworkCheck: boolean;
  silent: boolean;
  show(state: ActionState): void;
}

export function makeRuns<Args extends unknown[], Result>(
  action: Action<Args, Result>,
  { skipNetworkCheck, silent, show }: RunOptions,
) {
  const stopOffline = () => {
    if (silent) {
      show({ status: 'idle' });
      return undefined;
    }
    const error = new NetworkOfflineError();
    show({ status: 'rejected', errorMessage: error.message });
    throw error;
  };

  const runOrThrow = async (...args: Args): Promise<Result | undefined> => {
    if (!skipNetworkCheck && !getNetworkMonitor().isOnline()) return stopOffline();
    show({ status: 'pending' });
    try {
      const result = await action(...args);
      show({ status: 'fulfilled' });
      return result;
    } catch (error) {
      if (isOfflineError(error)) return stopOffline();
      const errorMessage = messageOf(error) || translate('未知错误');
      show({ status: 'rejected', errorMessage });
      throw error;
    }
  };

  const run = async (...args: Args): Promise<Result | undefined> => {
    try {
      return await runOrThrow(...args);
    } catch (error) {
      if (error instanceof NetworkOfflineError) throw error;
      return undefined;
    }
  };

  return { run, runOrThrow };
}
