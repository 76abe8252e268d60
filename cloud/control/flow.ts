import { once } from 'node:events';
import type { Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { Fault } from './Faults';

/** The bytes of a body on their way in or out, as fast and as far as the fault lets them. */
export async function* flow(
  body: AsyncIterable<Buffer>,
  { cutAfter = Infinity, bytesPerSecond = Infinity }: Fault = {},
  socket: Socket,
  count: (bytes: number) => void,
): AsyncGenerator<Buffer> {
  const started = performance.now();
  // Small enough that the rate is even, and that nobody takes a slow connection for a dead one.
  const longest = Math.max(1, Math.ceil(bytesPerSecond / 20));
  let moved = 0;
  for await (const chunk of body) {
    for (let at = 0; at < chunk.length; ) {
      const part = chunk.subarray(at, at + Math.min(longest, cutAfter - moved));
      at += part.length;
      moved += part.length;
      count(part.length);
      if (part.length) yield part;
      if (moved >= cutAfter) {
        // What was let through still arrives.
        socket.destroySoon();
        await closed(socket);
        throw new Error('A fault has cut the connection.');
      }
      const early = (moved / bytesPerSecond) * 1000 - (performance.now() - started);
      if (early > 0) await wait(early);
    }
  }
}

export async function closed(socket: Socket): Promise<void> {
  if (!socket.destroyed) await once(socket, 'close');
}
