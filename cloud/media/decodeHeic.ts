import type { Worker } from 'node:worker_threads';
import { startThread } from '../../engine/startThread';

/** The pixels of a picture, upright, four bytes each. */
export interface Pixels {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

type Waiting = (pixels: Pixels | undefined) => void;

/** Telephones write HEIC. A large one takes a second, in which the cloud would answer nobody: so a thread decodes them. */
class HeicThread {
  private worker: Worker | undefined;
  /** The answers come in the order of the questions. */
  private waiting: Waiting[] = [];

  /** Nothing for what is no picture. */
  decode(content: Uint8Array): Promise<Pixels | undefined> {
    this.worker ??= this.start();
    this.worker.postMessage(content);
    return new Promise(resolve => void this.waiting.push(resolve));
  }

  private start(): Worker {
    const worker = startThread(new URL('./heicWorker.ts', import.meta.url));
    worker.unref();
    worker.on('message', pixels => this.waiting.shift()?.(pixels));
    // A damaged picture may take the thread down, and with it all that wait.
    worker.on('error', error => {
      console.error('Decoding a HEIC picture failed:', error);
      this.worker = undefined;
      for (const answer of this.waiting.splice(0)) answer(undefined);
    });
    return worker;
  }
}

const thread = new HeicThread();

export const decodeHeic = (content: Uint8Array): Promise<Pixels | undefined> => thread.decode(content);
