import type { Channel } from '../channel';
import type { PageTransport } from './transport';

/** Names of a group's operations, each with the number of arguments that it passes on. */
type Counts<Group, Names extends keyof Group, Kind extends 'request' | 'sync'> = {
  [Name in Names]: Group[Name] extends Channel<Kind, infer Args, unknown> ? Required<Args>['length'] : never;
};

type RequestMethods<Group, Names extends keyof Group> = {
  [Name in Names]: Group[Name] extends Channel<'request', infer Args, infer Answer>
    ? (...args: Args) => Promise<Answer>
    : never;
};

type ReadMethods<Group, Names extends keyof Group> = {
  [Name in Names]: Group[Name] extends Channel<'sync', infer Args, infer Answer>
    ? (...args: Args) => Answer
    : never;
};

/**
 * Makes the bridge's methods out of entries of the channel table. Every method passes on a fixed number of
 * arguments: what else a caller gives, such as the event of a click, stays in the page.
 */
export function methodsOver(transport: PageTransport) {
  const forEach = <Method>(
    group: object,
    counts: Record<string, number>,
    call: (channel: string, args: unknown[]) => Method,
  ) =>
    Object.fromEntries(
      Object.entries(counts).map(([name, count]) => {
        const channel = (group as Record<string, string>)[name]!;
        return [name, (...args: unknown[]) => call(channel, args.slice(0, count))];
      }),
    );

  return {
    /** Methods named like their operations. */
    requests: <Group extends object, Names extends keyof Group>(
      group: Group,
      counts: Counts<Group, Names, 'request'>,
    ) =>
      forEach(group, counts, (channel, args) => transport.request(channel, args)) as RequestMethods<
        Group,
        Names
      >,

    reads: <Group extends object, Names extends keyof Group>(
      group: Group,
      counts: Counts<Group, Names, 'sync'>,
    ) =>
      forEach(group, counts, (channel, args) => transport.sync(channel, args)) as ReadMethods<Group, Names>,

    request:
      <Args extends unknown[], Answer>(
        channel: Channel<'request', Args, Answer>,
        count: Required<Args>['length'],
      ) =>
      (...args: Args) =>
        transport.request(channel, args.slice(0, count)) as Promise<Answer>,

    /** A request whose answer and failure nobody wants. */
    order: (channel: Channel<'request', [], void>) => () => {
      transport.request(channel, []).catch(() => {});
    },

    send:
      <Args extends unknown[]>(channel: Channel<'send', Args>, count: Required<Args>['length']) =>
      (...args: Args) =>
        transport.send(channel, args.slice(0, count)),

    listen:
      <Args extends unknown[]>(channel: Channel<'push', Args>) =>
      (callback: (...args: Args) => void) =>
        transport.onPush(channel, (...args) => callback(...(args as Args))),

    /** What the host tells once: on a slow machine that may come before anybody listens, and waits for the first who do. */
    listenLate: <Args extends unknown[]>(channel: Channel<'push', Args>) => {
      const early: unknown[][] = [];
      const listeners = new Set<(...args: unknown[]) => void>();
      const tell = (...args: unknown[]) => {
        if (!listeners.size) early.push(args);
        for (const listener of listeners) listener(...args);
      };
      transport.onPush(channel, tell);
      return (callback: (...args: Args) => void) => {
        const listener = (...args: unknown[]) => callback(...(args as Args));
        listeners.add(listener);
        const tellEarly = () => {
          for (const args of early.splice(0)) tell(...args);
        };
        // By then the others of this turn listen, too.
        if (early.length) setTimeout(tellEarly);
        return () => {
          listeners.delete(listener);
        };
      };
    },
  };
}
