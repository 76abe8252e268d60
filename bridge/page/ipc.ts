import type { Channel } from '../channel';
import { channelKinds } from '../channels';
import type { PageTransport } from './transport';

/** The one argument that a generic request or send carries; operations that need more don't fit. */
type Payload<Args extends unknown[]> = Args extends []
  ? []
  : Args extends [first?: infer First, ...rest: unknown[]]
    ? [] extends Args
      ? [payload?: First]
      : [First] extends Args
        ? [payload: First]
        : never
    : never;

function demandKnown(method: string, channel: string, refused = '调用已被拒绝'): void {
  if (channelKinds.has(channel)) return;
  console.warn(`[security] vdBridge.ipc.${method}: "${channel}" 不在白名单中，${refused}`);
  throw new Error(`Forbidden IPC channel: ${channel}`);
}

/** Reaches any operation of the channel table, also those without a method of their own. */
export const makeIpc = (transport: PageTransport) => ({
  send<Args extends unknown[]>(channel: Channel<'send', Args>, ...payload: Payload<Args>): void {
    demandKnown('send', channel);
    transport.send(channel, payload.slice(0, 1));
  },
  /** Not `async`: a refused channel fails at the call itself. */
  invoke<Args extends unknown[], Answer>(
    channel: Channel<'request', Args, Answer>,
    ...payload: Payload<Args>
  ): Promise<Answer> {
    demandKnown('invoke', channel);
    return transport.request(channel, payload.slice(0, 1)) as Promise<Answer>;
  },
  invokeSync<Args extends unknown[], Answer>(channel: Channel<'sync', Args, Answer>, ...args: Args): Answer {
    demandKnown('invokeSync', channel);
    return transport.sync(channel, args) as Answer;
  },
  on<Args extends unknown[]>(
    channel: Channel<'push', Args>,
    callback: (payload: Args[0]) => void,
  ): () => void {
    demandKnown('on', channel, '监听已被拒绝');
    return transport.onPush(channel, payload => callback(payload));
  },
});
