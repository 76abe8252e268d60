import { once } from 'node:events';
import type { Socket } from 'node:net';
import { signalAfter } from '../../common/limit';

/** In milliseconds. */
const patience = 10_000;

/** Whether whoever has connected says this word first. Reads nothing more. */
export async function beginsWith(word: string, socket: Socket): Promise<boolean> {
  const signal = signalAfter(patience);
  try {
    for (;;) {
      const said = socket.read(word.length) as Buffer | null;
      if (said) return said.toString() === word;
      await once(socket, 'readable', { signal });
    }
  } catch {
    return false;
  }
}
