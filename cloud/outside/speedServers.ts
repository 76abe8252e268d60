import { randomBytes } from 'node:crypto';
import { Readable } from 'node:stream';
import type { Cloud } from '../Cloud';
import { type Answer, json, type Route } from '../route';

const mirroredSize = 300 * 1024 * 1024;
const block = randomBytes(256 * 1024);

/** The servers of others whose speed clients compare with ours. What they send is made on its way. */
export function speedServerRoutes({ config }: Cloud): Route[] {
  const { mirrors, speedTest } = config.netdiag;
  const speedHost = new URL(speedTest).hostname;
  return [
    ...mirrors.map((mirror): Route => {
      const { hostname: host, pathname: path } = new URL(mirror);
      return { host, method: 'GET', path, run: ({ headers }) => mirroredFile(headers.range) };
    }),
    {
      host: speedHost,
      method: 'GET',
      path: '/__down',
      run: ({ query }) => bytes(Number(query.get('bytes')) || 0),
    },
    {
      host: speedHost,
      method: 'POST',
      path: '/__up',
      async run(request) {
        for await (const _ of request.body);
        return json({});
      },
    },
  ];
}

function mirroredFile(range = ''): Answer {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  if (!from) return bytes(mirroredSize, { 'accept-ranges': 'bytes' });
  const last = Math.min(Number(to || Infinity), mirroredSize - 1);
  const content = { 'content-range': `bytes ${from}-${last}/${mirroredSize}` };
  return { ...bytes(last - Number(from) + 1, content), status: 206 };
}

function bytes(size: number, headers: Record<string, string> = {}): Answer {
  const made = function* () {
    for (let left = size; left > 0; left -= block.length) yield block.subarray(0, left);
  };
  return {
    headers: { 'content-type': 'application/octet-stream', 'content-length': String(size), ...headers },
    body: Readable.from(made(), { objectMode: false }),
  };
}
