import { createWriteStream, existsSync, mkdtempSync, openSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { afterAll, expect, test } from 'vitest';
import { ZipFile } from 'yazl';
import { unpackPackage } from './unpackPackage';

const folder = mkdtempSync(path.join(tmpdir(), 'harbel-unpack-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('a file that cannot be written ends the unpacking, however many others are on their way', async () => {
  const zip = new ZipFile();
  const names = Array.from({ length: 30 }, (_, index) => `${index}.txt`);
  for (const name of [...names, ...names]) zip.addBuffer(Buffer.alloc(200_000, name), name);
  zip.end();
  const file = path.join(folder, 'package.zip');
  await pipeline(zip.outputStream, createWriteStream(file));

  const into = path.join(folder, 'unpacked');
  await expect(unpackPackage(openSync(file, 'r'), into)).rejects.toThrow('EEXIST');
  expect(existsSync(into)).toBe(false);
});
