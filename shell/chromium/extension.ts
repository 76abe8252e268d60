import { setTimeout as wait } from 'node:timers/promises';
import { signalAfter } from '../../common/limit';
import { Signal } from '../signal';
import { evaluate } from './evaluate';
import { unlessAborted } from './limit';
import type { Protocol, Session } from './protocol';

/** A worker that is just ending may answer nothing at all. After this time the next one is looked for. */
const answerLimitMs = 10_000;
const pauseMs = 20;

/**
 * The client's own small extension. Its worker, attached over the debugging pipe, reaches what the protocol lacks:
 * proxies, requests outside of pages, the displays.
 */
export class Extension {
  /** The worker tells something by itself. */
  readonly told = new Signal<[name: string, value: unknown]>();
  /** The worker has died, and another one comes. What happened meanwhile is never told. */
  readonly lost = new Signal();
  /** The browser's own view of the protocol; there as soon as the worker is. */
  browser?: Session;
  private current: Promise<Session>;
  private begin!: (worker: Promise<Session>) => void;

  constructor(
    private readonly folder: string,
    /** The first worker has so long to start. */
    private readonly startLimitMs = 60_000,
  ) {
    this.current = new Promise(resolve => {
      this.begin = resolve;
    });
    // Whoever calls the worker hears of a failed start; nobody else has to.
    this.current.catch(() => {});
  }

  /** The worker's own view of the protocol; waits for the start. */
  get worker(): Promise<Session> {
    return this.current;
  }

  async start(protocol: Protocol): Promise<void> {
    this.browser = protocol.browser;
    this.begin(this.load(protocol));
    await this.current;
  }

  async evaluate<Value>(expression: string): Promise<Value> {
    return evaluate<Value>(await this.worker, expression);
  }

  /** Calls one of the functions in `extension/worker.js`. The arguments travel as a text that is parsed there, never as code. */
  call<Value>(name: string, ...args: unknown[]): Promise<Value> {
    return this.evaluate(`desktop.${name}(...JSON.parse(${JSON.stringify(JSON.stringify(args))}))`);
  }

  /**
   * Ends when the worker is there. One that stays away is started anew: without it no request gets out. Each next one has
   * twice as long, since on a busy machine the last one may only have been slow.
   */
  private async load(protocol: Protocol): Promise<Session> {
    for (let limitMs = this.startLimitMs; ; limitMs *= 2) {
      const { id } = await protocol.browser.send<{ id: string }>('Extensions.loadUnpacked', {
        path: this.folder,
      });
      const start = signalAfter(limitMs);
      while (!start.aborted) {
        const answer = signalAfter(Math.min(limitMs, answerLimitMs));
        // Fails when the found worker is still the dead one, or has died at once.
        const worker = await unlessAborted(this.find(protocol, id, answer), answer).catch(() => undefined);
        if (worker) return worker;
        await wait(pauseMs);
      }
      // A slow one would live on beside the next one, and the browser would refuse whatever it asks.
      await protocol.browser.send('Extensions.uninstall', { id }).catch(() => {}); // unknown to older browsers
    }
  }

  /** Answers the worker once it can be called. */
  private async find(protocol: Protocol, id: string, limit: AbortSignal): Promise<Session | undefined> {
    const worker = await this.attach(protocol, `chrome-extension://${id}/`);
    if (!worker || (await this.prepare(worker, protocol, limit))) return worker;
    await protocol.browser.send('Target.detachFromTarget', { sessionId: worker.id });
    return undefined;
  }

  /** Answers whether it can be called. */
  private async prepare(worker: Session, protocol: Protocol, limit: AbortSignal): Promise<boolean> {
    let isReady = false;
    worker.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }) => {
      if (name !== 'tellHost') return;
      const told = JSON.parse(payload) as { name: string; value: unknown };
      this.told.emit(told.name, told.value);
    });
    // Its process has died, or that of the network, which takes it along.
    worker.on('Inspector.targetCrashed', () => {
      if (isReady) {
        this.current = this.load(protocol);
        this.current.catch(() => {});
        this.lost.emit();
      }
      // This ends the calls that still wait for the dead worker.
      protocol.browser.send('Target.detachFromTarget', { sessionId: worker.id }).catch(() => {}); // it is gone
    });
    await worker.send('Runtime.addBinding', { name: 'tellHost' });
    // A tool that has connected to the browser may hold new workers until it lets them go, and leave before it does.
    await worker.send('Runtime.runIfWaitingForDebugger');
    // The worker is there a moment before its script has run.
    while (!isReady && !limit.aborted) {
      const isThere = await evaluate<boolean>(worker, 'typeof desktop === "object"');
      // After the limit it is looked for anew.
      isReady = isThere && !limit.aborted;
      if (!isReady) await wait(pauseMs);
    }
    return isReady;
  }

  private async attach(protocol: Protocol, address: string): Promise<Session | undefined> {
    const { browser } = protocol;
    const { targetInfos } = await browser.send<{ targetInfos: { targetId: string; url: string }[] }>(
      'Target.getTargets',
    );
    const target = targetInfos.find(({ url }) => url.startsWith(address));
    if (!target) return undefined;
    const { sessionId } = await browser.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId: target.targetId,
      flatten: true,
    });
    return protocol.session(sessionId);
  }
}
