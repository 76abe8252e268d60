import { open } from 'node:fs/promises';
import { decodeText } from './decodeText';

/** In bytes; nobody reads on. */
const most = 10 * 1024 * 1024;

/** A file as text, whatever it is written in. */
export async function readBeginning(path: string): Promise<string> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, most)));
    return decodeText(buffer.subarray(0, bytesRead));
  } finally {
    await file.close();
  }
}
