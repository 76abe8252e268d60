/**
 * What the compiler knows of one operation. At run time a channel is just its key path, such as
 * "cache.disk.getItemsHead"; the phantom properties carry kind, arguments and answer.
 */
export type Channel<Kind extends ChannelKind, Args extends unknown[] = [], Answer = void> = string & {
  readonly [K in Kind as `~${K}`]: (...args: Args) => Answer;
};

/**
 * - request: the page asks, the host answers later
 * - send: one way, from the page
 * - sync: the page waits for the answer
 * - push: one way, from the host
 * - none: listed, but neither handled nor sent
 */
export type ChannelKind = 'request' | 'send' | 'sync' | 'push' | 'none';

/** An entry before it has its name; {@link nameChannels} replaces it by its key path. */
class Entry {
  constructor(readonly kinds: readonly ChannelKind[]) {}
}

const entry = <C>(...kinds: ChannelKind[]) => new Entry(kinds) as unknown as C;

export const request = <Args extends unknown[] = [], Answer = unknown>() =>
  entry<Channel<'request', Args, Answer>>('request');
export const send = <Args extends unknown[] = []>() => entry<Channel<'send', Args>>('send');
export const sync = <Args extends unknown[] = [], Answer = unknown>() =>
  entry<Channel<'sync', Args, Answer>>('sync');
export const push = <Args extends unknown[] = []>() => entry<Channel<'push', Args>>('push');
export const sendAndPush = <Args extends unknown[] = []>() =>
  entry<Channel<'send' | 'push', Args>>('send', 'push');
/** Pages may listen to it, and nothing ever comes. */
export const silent = <Args extends unknown[] = []>() => entry<Channel<'push', Args>>('none');
export const dormant = () => entry<Channel<'none'>>('none');

/** Gives every entry of the table its key path, in place, and answers the kinds of each. */
export function nameChannels(table: object, path = ''): Map<string, readonly ChannelKind[]> {
  const kinds = new Map<string, readonly ChannelKind[]>();
  const group = table as Record<string, unknown>;
  for (const [key, value] of Object.entries(group)) {
    const name = path ? `${path}.${key}` : key;
    if (value instanceof Entry) {
      group[key] = name;
      kinds.set(name, value.kinds);
    } else {
      for (const [inner, innerKinds] of nameChannels(value as object, name)) kinds.set(inner, innerKinds);
    }
  }
  return kinds;
}
