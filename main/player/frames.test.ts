import { expect, test } from 'vitest';
import { encodePlayerFrame, type PlayerFrame } from './IPCProtocol';
import { IPCStream } from './IPCStream';

const login: PlayerFrame = { id: 1, type: 0x1001, flag: 1, data: '{}' };
const loginBytes = Buffer.from('1300000001100000010000000000000001' + '7b7d', 'hex');
const film: PlayerFrame = { id: 2 ** 32 - 1, type: 0x1002, flag: 0, data: '{"filename":"帆船.mp4"}' };
const filmBytes = encodePlayerFrame(film);
const empty: PlayerFrame = { id: 7, type: 0x1002, flag: 0, data: '' };
const tooShort = Buffer.from([16, 0, 0, 0]);

test('a frame has its header in front', () => expect(encodePlayerFrame(login)).toEqual(loginBytes));

test.each<{ when: string; pieces: Uint8Array[]; frames: PlayerFrame[]; fails?: true }>([
  { when: 'whole', pieces: [loginBytes], frames: [login] },
  { when: 'byte by byte', pieces: [...filmBytes].map(byte => Buffer.of(byte)), frames: [film] },
  { when: 'together', pieces: [Buffer.concat([loginBytes, filmBytes])], frames: [login, film] },
  { when: 'without data', pieces: [encodePlayerFrame(empty)], frames: [empty] },
  { when: 'with an impossible length', pieces: [loginBytes, tooShort], frames: [login], fails: true },
])('frames that come $when are cut', async ({ pieces, frames, fails }) => {
  const cut: PlayerFrame[] = [];
  const stream = new IPCStream(frame => cut.push(frame));
  const ended = new Promise<string>(resolve => {
    stream.on('error', () => resolve('failed'));
    stream.on('finish', () => resolve('finished'));
  });
  for (const piece of pieces) stream.write(piece);
  stream.end();
  expect(await ended).toBe(fails ? 'failed' : 'finished');
  expect(cut).toEqual(frames);
});
