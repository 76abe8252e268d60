import { once } from 'node:events';
import type { Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { Visit } from './Underway';

/** The bytes of a body on their way in or out, as fast and as far as the present fault lets them. */
export async function* flow(
  body: AsyncIterable<Buffer>,
  visit: Pick<Visit, 'fault' | 'socket'>,
  count: (bytes: number) => void,
): AsyncGenerator<Buffer> {
  let moved = 0;
  let due = 0;
  for await (const chunk of body) {
    for (let at = 0; at < chunk.length; ) {
      const { cutAfter = Infinity, bytesPerSecond = Infinity } = visit.fault ?? {};
      if (moved >= cutAfter) return await cut(visit.socket);
      // Small enough that the rate is even, and that nobody takes a slow connection for a dead one.
      const longest = Math.ceil(bytesPerSecond / 20);
      const part = chunk.subarray(at, at + Math.min(longest, cutAfter - moved));
      due = Math.max(due, performance.now()) + (part.length / bytesPerSecond) * 1000;
      at += part.length;
      moved += part.length;
      count(part.length);
      yield part;
      const early = due - performance.now();
      if (early > 0) await wait(early);
    }
  }
}

/** What was let through still arrives. */
async function cut(socket: Socket): Promise<never> {
  socket.destroySoon();
  await closed(socket);
  throw new Error('A fault has cut the connection.');
}

export async function closed(socket: Socket): Promise<void> {
  if (!socket.destroyed) await once(socket, 'close');
}
