import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { testCertificate } from '../../../shell/chromium/network/testCertificate';
import { Mpv } from './Mpv';

const film = await readFile(new URL('../../../cloud/seed/67.mp4', import.meta.url));
const asked: string[] = [];

/** Notes who is asked for what, and with which cookie. */
async function startHost(name: string, answer: (request: IncomingMessage, response: ServerResponse) => void) {
  const server = createServer((request, response) => {
    asked.push([name, request.url, request.headers.cookie].join(' '));
    answer(request, response);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  afterAll(() => server.close());
  return `http://film.localhost:${(server.address() as AddressInfo).port}`;
}

const elsewhere = (await startHost('elsewhere', (_, response) => response.end(film))).replace('film.', '');
let content: string | Buffer;
const own = await startHost('own', ({ url }, response) => {
  if (url === '/moved') response.writeHead(302, { location: `${elsewhere}/film` }).end();
  else response.end(content);
});

async function play(path: string, host = own) {
  const mpv = new Mpv();
  await mpv.play({ address: new URL(path, host), title: '', cookie: 'right=1' });
  // It would go on with what a list names.
  if (mpv.state === 'loading') await wait(300);
  mpv.kill();
  return mpv.state;
}

beforeEach(() => void asked.splice(0));
const testMpv = test.skipIf(spawnSync('mpv', ['--version']).error);

const hls = '#EXTM3U\n#EXT-X-TARGETDURATION:5\n';
testMpv.each([
  { what: 'a list of addresses', content: `#EXTM3U\n#EXTINF:5,x\n${elsewhere}/film\n` },
  { what: 'a list of neighbours', content: '#EXTM3U\n#EXTINF:5,x\nfilm.mp4\n' },
  { what: 'an empty list', content: '#EXTM3U\n' },
  { what: 'a [playlist]', content: `[playlist]\nFile1=${elsewhere}/film\n` },
  { what: 'a film in pieces', content: `${hls}#EXTINF:5,\n${elsewhere}/film\n#EXT-X-ENDLIST\n` },
  { what: 'an edit list', content: `# mpv EDL v0\n${elsewhere}/film,0,5\n` },
  { what: 'a cue sheet', content: 'FILE "film.wav" WAVE\n  TRACK 01 AUDIO\n    INDEX 01 00:00:00\n' },
  { what: 'a call', content: 'v=0\nc=IN IP4 127.0.0.1\nm=video 5004 RTP/AVP 96\na=rtpmap:96 H264/90000\n' },
])('$what is no film, and nothing that it names is asked', async ({ content: list }) => {
  content = list;
  expect(await play('/list')).toBe('loading');
  expect(new Set(asked)).toEqual(new Set(['own /list right=1']));
});

testMpv('only the host of a film gets its cookie', async () => {
  content = film;
  expect(await play('/film')).toBe('playing');
  expect(await play('/moved')).toBe('playing');
  expect(asked).toEqual(['own /film right=1', 'own /moved right=1', 'elsewhere /film ']);
});

testMpv('a server whose certificate nobody vouches for is asked for nothing', async () => {
  const server = createSecureServer(testCertificate, (_, response) => response.end(film));
  server.on('request', () => asked.push('secure'));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  expect(await play('/film', `https://localhost:${(server.address() as AddressInfo).port}`)).toBe('loading');
  expect(asked).toEqual([]);
});

testMpv('nobody waits on for one that ends before it can load films', async () => {
  const mpv = new Mpv();
  mpv.kill();
  await mpv.started;
});
