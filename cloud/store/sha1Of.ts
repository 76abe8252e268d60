import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

/** Nothing when there is no such file. */
export async function sha1Of(file: string, signal?: AbortSignal): Promise<string | undefined> {
  const hash = createHash('sha1');
  try {
    for await (const part of createReadStream(file, { highWaterMark: 1024 * 1024, signal }))
      hash.update(part);
    return hash.digest('hex');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
}
