import { createHash } from 'node:crypto';
import { createReadStream, readFileSync, statSync } from 'node:fs';

const partSize = 1024 * 1024;

/** Nothing when there is no such file. */
export async function sha1Of(file: string, signal?: AbortSignal): Promise<string | undefined> {
  const hash = createHash('sha1');
  try {
    // Room for a whole part costs far more than all that a small file has.
    if (statSync(file).size < partSize / 4) return hash.update(readFileSync(file)).digest('hex');
    for await (const part of createReadStream(file, { highWaterMark: partSize, signal })) hash.update(part);
    return hash.digest('hex');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}
