import type { Stop } from '../../shell/signal';

/** One stop for what several calls have started. */
export function stopAll(stops: readonly Stop[]): Stop {
  return () => {
    for (const stop of stops) stop();
  };
}
