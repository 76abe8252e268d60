import { once } from 'node:events';
import { startThread } from '../../../engine/startThread';

export type UnpackOrder = { fd: number; into: string } | 'stop';
export interface UnpackAnswer {
  /** An error would lose its code on the way. */
  failure?: { message: string; code?: string };
}

/** Does what `unpackPackage` does. The host has windows to serve, and a package has a thousand files. */
export async function unpackInThread(fd: number, into: string, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  const thread = startThread(new URL('./unpackWorker.ts', import.meta.url));
  const tell = (order: UnpackOrder) => thread.postMessage(order);
  const stop = () => tell('stop');
  signal.addEventListener('abort', stop);
  try {
    tell({ fd, into });
    const [{ failure }] = (await once(thread, 'message')) as [UnpackAnswer];
    if (failure) throw Object.assign(new Error(failure.message), failure);
  } finally {
    signal.removeEventListener('abort', stop);
    await thread.terminate();
  }
}
