import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { gzipSync } from 'node:zlib';
import sharp from 'sharp';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { patience } from '../../e2e/patience';
import { scalePicture } from './scalePicture';

const folder = mkdtempSync(path.join(tmpdir(), 'harbel-pictures-'));
afterAll(() => rmSync(folder, { recursive: true }));
afterEach(() => void vi.useRealTimers());

const svg = (content: string) =>
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="99" height="99">${content}</svg>`);

function scale(name: string, content: Uint8Array) {
  writeFileSync(path.join(folder, name), content);
  return scalePicture(path.join(folder, name), 256);
}

test('a drawing shows no file that lies beside it, whatever it looks like', async () => {
  const secret = sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } });
  await secret.png().toFile(path.join(folder, 'secret'));
  const thief = svg('<image href="secret" width="99" height="99"/><rect width="9" height="9" fill="blue"/>');
  const disguises = {
    plain: thief,
    packed: gzipSync(thief),
    'behind spaces': Buffer.concat([Buffer.alloc(99, ' '), thief]),
  };
  for (const [name, content] of Object.entries(disguises)) {
    const picture = await scale(name, content);
    const [red] = picture ? (await sharp(picture.body).stats()).channels : [];
    expect(red?.max ?? 0, name).toBeLessThan(99);
  }
});

test('a drawing that takes forever is given up, and the next one drawn', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const line = '<circle r="790" stroke-dasharray="0.1" stroke="red"/>';
  const endless = scale('endless', svg(line.repeat(20_000)));
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1), patience);
  const next = scale('next', svg('<circle r="9"/>'));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await endless).toBeUndefined();
  expect(await next).toMatchObject({ type: 'image/webp' });
});
