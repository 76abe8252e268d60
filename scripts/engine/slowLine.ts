// A far server, to whoever asks a near one through it: an answer takes 30 ms, and each connection has 8 MiB/s. Runs as
// a process of its own, with the server's port, and tells the port it listens on.
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

const delayMs = 15;
const bytesPerMs = (8 * 2 ** 20) / 1000;
/** Timers are late: the line reads on so long before the next bytes can leave. */
const aheadMs = 20;

/** One queue, so that the pieces stay in their order. */
function carry(from: Socket, to: Socket): void {
  let queue = Promise.resolve();
  let leftAt = 0;
  from.on('data', bytes => {
    const now = performance.now();
    leftAt = Math.max(leftAt, now) + bytes.length / bytesPerMs;
    const dueAt = leftAt + delayMs;
    queue = queue.then(async () => {
      await wait(dueAt - performance.now());
      to.write(bytes);
    });
    if (leftAt - now < aheadMs) return;
    from.pause();
    setTimeout(() => from.resume(), leftAt - now - aheadMs / 2);
  });
  from.on('close', () => queue.then(() => to.end()));
  from.on('error', () => {}); // "close" follows
}

const server = createServer(near => {
  const far = connect(Number(process.argv[2]), '127.0.0.1');
  carry(near, far);
  carry(far, near);
});
server.listen(0, '127.0.0.1', () => process.send!((server.address() as AddressInfo).port));
process.on('disconnect', () => process.exit());
