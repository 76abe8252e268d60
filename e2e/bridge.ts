import type { Frame } from 'playwright-core';
import type { Channel } from '../bridge/channel';
import '../bridge/page/globals';

/** Makes a page ask the host, as its own code does. */
export function invoke<Args extends unknown[], Answer>(
  page: Frame,
  channel: Channel<'request', Args, Answer>,
  ...args: Args
): Promise<Answer> {
  return page.evaluate(
    ([name, payload]) => vdBridge.ipc.invoke(name as Channel<'request', [unknown]>, payload),
    [channel as string, args[0]] as const,
  ) as Promise<Answer>;
}

/** A read for which the page stands still. */
export function invokeSync<Args extends unknown[], Answer>(
  page: Frame,
  channel: Channel<'sync', Args, Answer>,
  ...args: Args
): Promise<Answer> {
  return page.evaluate(
    ([name, payload]) => vdBridge.ipc.invokeSync(name as Channel<'sync', unknown[]>, ...payload),
    [channel as string, args as unknown[]] as const,
  ) as Promise<Answer>;
}

/** Collects what the host pushes to the page from now on; the answer reads the collection. */
export async function heard<Args extends unknown[]>(
  page: Frame,
  channel: Channel<'push', Args>,
): Promise<() => Promise<Args[0][]>> {
  const list = await page.evaluateHandle(name => {
    const pushes: unknown[] = [];
    vdBridge.ipc.on(name as Channel<'push', [unknown]>, payload => void pushes.push(payload));
    return pushes;
  }, channel as string);
  return () => list.jsonValue() as Promise<Args[0][]>;
}
