import { createWriteStream } from 'node:fs';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Refusal } from '../refusal';
import { ask } from './ask';
import type { Fetching } from './fetchTask';
import { nameOf } from './names';

/** Goes on where the draft ends if the server still has the same file. */
export async function fetchLink(url: string, fetching: Fetching): Promise<Map<number, string[]>> {
  const { task, had, room, signal } = fetching;
  if (!had || had !== task.size) {
    const goesOn = had > 0 && had < task.size && task.version;
    const answer = await ask(url, signal, goesOn ? { range: `bytes=${had}-`, 'if-range': task.version } : {});
    const { headers, status, body } = answer;
    const from = status === 206 ? had : 0;
    // The size of what is packed for its way isn't that of the file.
    const length = headers.get('content-encoding') ? null : headers.get('content-length');
    task.received = from;
    task.size = length === null ? -1 : from + Number(length);
    task.name = nameOf(answer);
    task.version = headers.get('etag') ?? headers.get('last-modified') ?? '';
    fetching.save();
    const counted = async function* (bytes: AsyncIterable<Uint8Array>) {
      for await (const part of bytes) {
        task.received += part.length;
        if (Math.max(task.received, task.size) > room) throw new Refusal(1053);
        yield part;
      }
    };
    const draft = createWriteStream(fetching.draftOf(0), { flags: from ? 'a' : 'w' });
    await pipeline(Readable.from(body ?? []), counted, draft, { signal });
    task.size = task.received;
  }
  return new Map([[0, [task.name]]]);
}
