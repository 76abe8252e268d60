import { parentPort } from 'node:worker_threads';
import type { UnpackAnswer, UnpackOrder } from './unpackInThread';
import { unpackPackage } from './unpackPackage';

const host = parentPort!;
const abort = new AbortController();

host.on('message', async (order: UnpackOrder) => {
  if (order === 'stop') return abort.abort();
  let answer: UnpackAnswer = {};
  try {
    await unpackPackage(order.fd, order.into, abort.signal);
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException;
    answer = { failure: { message, code } };
  }
  host.postMessage(answer);
});
