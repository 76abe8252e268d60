import type { Channel } from '../../bridge/channel';
import type { Stop } from '../../shell/signal';
import type { PageCalls, ShellPage } from '../../shell/types';
import { createMainLogger } from '../log/logger';

type Kind = 'request' | 'send' | 'sync';
type Handler = (page: ShellPage, ...args: unknown[]) => unknown;

const log = createMainLogger('bridge');

/**
 * Who answers which operation. An operation has one handler at a time: a second one is an error until the first has
 * been stopped. The types say what honest pages send; a page can send anything, so handlers check what arrives.
 */
export class BridgeRegistry implements PageCalls {
  private readonly handlers = new Map<string, { kind: Kind; handler: Handler }>();
  private readonly warned = new Set<string>();

  /** Serves a request. What the handler throws reaches the page as the failure's message. */
  handle<Args extends unknown[], Answer>(
    channel: Channel<'request', Args, Answer>,
    handler: (page: ShellPage, ...args: Args) => Answer | Promise<Answer>,
  ): Stop {
    return this.register('request', channel, handler as Handler);
  }

  /** Hears a one-way send. */
  listen<Args extends unknown[]>(
    channel: Channel<'send', Args>,
    listener: (page: ShellPage, ...args: Args) => void,
  ): Stop {
    return this.register('send', channel, listener as Handler);
  }

  /** Answers a synchronous read. The page stands still meanwhile, so the handler must never wait for a page. */
  answerSync<Args extends unknown[], Answer>(
    channel: Channel<'sync', Args, Answer>,
    handler: (page: ShellPage, ...args: Args) => Answer,
  ): Stop {
    return this.register('sync', channel, handler as Handler);
  }

  /** Sends to one page; dropped when the page is gone. */
  push<Args extends unknown[]>(page: ShellPage, channel: Channel<'push', Args>, ...args: Args): void {
    if (!page.destroyed) page.push(channel, ...args);
  }

  isServed(channel: string): boolean {
    return this.handlers.has(channel);
  }

  async request(page: ShellPage, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.find('request', channel);
    if (!handler) throw new Error(`No handler for ${channel}`);
    return handler(page, ...args);
  }

  send(page: ShellPage, channel: string, args: unknown[]): void {
    const hear = async () => this.find('send', channel)?.(page, ...args);
    hear().catch(error => log.error(`${channel} failed:`, error));
  }

  sync(page: ShellPage, channel: string, args: unknown[]): unknown {
    const handler = this.find('sync', channel);
    if (!handler) {
      if (!this.warned.has(channel)) log.warn(`No handler for ${channel}, answered null`);
      this.warned.add(channel);
      return null;
    }
    try {
      return handler(page, ...args);
    } catch (error) {
      log.error(`${channel} failed:`, error);
      return null;
    }
  }

  private find(kind: Kind, channel: string): Handler | undefined {
    const served = this.handlers.get(channel);
    return served?.kind === kind ? served.handler : undefined;
  }

  private register(kind: Kind, channel: string, handler: Handler): Stop {
    if (this.handlers.has(channel)) throw new Error(`${channel} has a handler already`);
    const served = { kind, handler };
    this.handlers.set(channel, served);
    return () => {
      if (this.handlers.get(channel) === served) this.handlers.delete(channel);
    };
  }
}
