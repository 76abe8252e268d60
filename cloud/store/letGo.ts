import { MessageChannel } from 'node:worker_threads';

/** So much free memory, or a little more, stays with the process. */
const spare = 24 * 1024 * 1024;

const { port1: nobody, port2 } = new MessageChannel();
port2.close();
// The system's allocator keeps twice the largest piece that it has got back so far, and fetches the rest anew each time.
letGo([Buffer.allocUnsafeSlow(spare)]);

/**
 * Gives back the memory of what was received, which nobody may use any more. Left to the collector, a large upload makes it
 * go through all that there is dozens of times a second.
 */
export function letGo(parts: Buffer[]): void {
  // Of one that was divided, another part may still be on its way.
  const whole = parts.filter(({ length, buffer }) => length === buffer.byteLength);
  nobody.postMessage(
    undefined,
    whole.map(({ buffer }) => buffer as ArrayBuffer),
  );
}
