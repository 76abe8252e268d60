import { hash, randomBytes } from 'node:crypto';
import { closeSync, mkdtempSync, openSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { HashThreads } from './HashThreads';

const folder = mkdtempSync(path.join(tmpdir(), 'hash-'));
const threads = new HashThreads();
afterAll(async () => {
  await threads.end();
  rmSync(folder, { recursive: true });
});

function fileOf(size: number) {
  const bytes = randomBytes(size);
  const file = path.join(folder, `${size}`);
  writeFileSync(file, bytes);
  return { file, bytes };
}

const block = 1024 * 1024;

test.for([
  { size: 0, ends: [0] },
  { size: 1, ends: [1] },
  { size: block, ends: [block] },
  { size: block + 1, ends: [block, block + 1] },
  { size: 3 * block, ends: [block, 2 * block, 3 * block] },
])('a file of $size bytes is hashed from its beginning to $ends', async ({ size, ends }) => {
  const { file, bytes } = fileOf(size);
  const shas = ends.map(end => hash('sha1', bytes.subarray(0, end)));
  expect(await threads.hashFile(file, { blockSize: block })).toMatchObject({ sha1: shas.at(-1), shas, size });
});

test('small files end while any number of big ones is being hashed, and these can be stopped', async () => {
  const big = path.join(folder, 'big');
  writeFileSync(big, '');
  truncateSync(big, 8 * 1024 ** 3);
  const small = fileOf(1000);
  const enough = new AbortController();
  const bigOnes = Array.from({ length: 10 }, () => threads.hashFile(big, { signal: enough.signal }));
  const fd = openSync(small.file, 'r');
  for (const file of [fd, fd, small.file])
    expect(await threads.hashFile(file)).toMatchObject({ sha1: hash('sha1', small.bytes) });
  closeSync(fd);
  enough.abort();
  for (const one of await Promise.allSettled(bigOnes))
    expect(one).toMatchObject({ status: 'rejected', reason: { name: 'AbortError' } });
});

test('a file that cannot be read says why', async () => {
  await expect(threads.hashFile(path.join(folder, 'none'))).rejects.toMatchObject({ code: 'ENOENT' });
  await expect(threads.hashFile(folder)).rejects.toThrow('Not a regular file');
});

test('files that never answer hold up no others', async () => {
  const thread = `
    const fs = require('node:fs');
    const { openSync } = fs;
    fs.openSync = (file, ...more) => {
      if (file.endsWith('away')) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);
      return openSync(file, ...more);
    };
    require('node:module').syncBuiltinESMExports();
    import('${process.env.BUILT_THREADS}/hashWorker.js');`;
  writeFileSync(path.join(folder, 'hashWorker.js'), thread);
  const away = path.join(folder, 'away');
  writeFileSync(away, 'where?');
  const { file, bytes } = fileOf(5);
  vi.stubEnv('BUILT_THREADS', folder);
  const threads = new HashThreads();
  try {
    void threads.hashFile(away).catch(() => {});
    void threads.read(away, 6).catch(() => {});
    expect(await Promise.all([threads.read(file, 5), threads.readBack(file)])).toMatchObject([
      { size: 5 },
      { sha1: hash('sha1', bytes) },
    ]);
    for (let again = 0; again < 10; again++) expect(await threads.hashFile(file)).toMatchObject({ size: 5 });
  } finally {
    vi.unstubAllEnvs();
    await threads.end();
  }
});
