import type { Channel } from '../../../bridge/channel';
import type { VdBridge } from '../../../bridge/page/vdBridge';
import type { ProgressBus } from './PlatformAdapter';

export function makeProgressBus(ipc: VdBridge['ipc']): ProgressBus {
  const subscribeBatch: ProgressBus['subscribeBatch'] = <T>(
    channel: Channel<'push', [T]>,
    listener: (events: T[]) => void,
  ) => {
    const batches = `${channel}Batch` as Channel<'push', [T[]]>;
    const stops = [
      ipc.on(channel, event => listener([event])),
      ipc.on(batches, events => {
        if (Array.isArray(events)) listener(events);
      }),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  };
  return {
    subscribeBatch,
    subscribe: (channel, listener) =>
      subscribeBatch(channel, events => {
        for (const event of events) listener(event);
      }),
  };
}
