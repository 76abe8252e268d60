import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ask } from './ask';
import type { Fetching } from './fetchTask';
import { nameOf } from './names';

/** Goes on where the draft ends if the server still has the same file. */
export async function fetchLink(url: string, fetching: Fetching): Promise<Map<number, string[]>> {
  const { task, had, signal } = fetching;
  if (!had || had !== task.size) {
    const goesOn = had > 0 && had < task.size && task.version;
    const answer = await ask(url, signal, goesOn ? { range: `bytes=${had}-`, 'if-range': task.version } : {});
    const { headers, status, body } = answer;
    const from = status === 206 ? had : 0;
    // A packed answer tells its own size, not that of the file.
    const length = headers.get('content-encoding') ? null : headers.get('content-length');
    task.received = from;
    task.size = length === null ? -1 : from + Number(length);
    task.name = nameOf(answer);
    task.version = headers.get('etag') ?? headers.get('last-modified') ?? '';
    fetching.save();
    const counted = async function* (bytes: AsyncIterable<Uint8Array>) {
      for await (const part of bytes) {
        task.received += part.length;
        await fetching.checkRoom();
        yield part;
      }
    };
    const draft = fetching.draftOf(0);
    // A whole one that a killed cloud left may be in use as a content: nobody writes to it any more.
    if (!from) await rm(draft, { force: true });
    await pipeline(Readable.from(body ?? []), counted, createWriteStream(draft, { flags: 'a' }), { signal });
    task.size = task.received;
  }
  return new Map([[0, [task.name]]]);
}
