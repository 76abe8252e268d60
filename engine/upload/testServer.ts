import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';

/** A small upload server. `spoil` may answer, or break, a request before it is served. */
export async function startUploadServer(
  spoil?: (request: IncomingMessage, response: ServerResponse) => boolean,
) {
  const server = createServer(async (request, response) => {
    if (spoil?.(request, response)) return;
    const key = String(request.headers['x-check-key']);
    const body = await buffer(request).catch(() => undefined);
    if (!body) return;
    const slice = request.url === '/upload/whole' ? '0' : /^\/upload\/slice\/(\d+)$/.exec(request.url!)?.[1];
    const blocks = (files[key] ??= []);
    if (slice) {
      blocks[Number(slice)] = body;
      sent.push(`${key} ${slice}`);
    }
    const have = blocks.flatMap((block, index) => (block ? [[index, index + 1]] : []));
    const opened = request.url === '/upload/open' && { channels: ['a', 'b', 'c'], have };
    response.end(JSON.stringify({ ret: 0, msg: '', ...opened }));
  });
  const files: Record<string, Buffer[]> = {};
  const sent: string[] = [];
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return {
    port: (server.address() as AddressInfo).port,
    /** Each block that has arrived, as "key number". */
    sent,
    files,
    content: (key: string) => Buffer.concat(files[key] ?? []),
    stop: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}
