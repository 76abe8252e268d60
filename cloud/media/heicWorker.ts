import { parentPort } from 'node:worker_threads';
import decode from 'heic-decode';

// One picture after the other: a second one at the same time would only take as much memory again.
let last: Promise<void> = Promise.resolve();

parentPort!.on('message', (buffer: Uint8Array) => {
  last = last.then(async () => {
    try {
      const { width, height, data } = await decode({ buffer });
      parentPort!.postMessage({ width, height, data }, [data.buffer as ArrayBuffer]);
    } catch {
      parentPort!.postMessage(undefined);
    }
  });
});
