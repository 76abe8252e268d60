import { mkdtempSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { inspectCheckpoint } from './inspectCheckpoint';

const filename = 'a.bin';
const fileSize = 10;
const blockSize = 4;

const numbers = (...fields: [bytes: 4 | 8, value: number][]) =>
  Buffer.concat(
    fields.map(([bytes, value]) => {
      const field = Buffer.alloc(8);
      field.writeBigUInt64LE(BigInt(value));
      return field.subarray(0, bytes);
    }),
  );
const table = (...records: [offset: number, state: number][]) =>
  Buffer.concat(records.map(([offset, state]) => numbers([8, offset], [4, state])));
const header = (magic = 0x464d4b5a, version = 1, size = fileSize, block = blockSize) =>
  numbers([4, magic], [4, version], [8, size], [4, block]);

interface Case {
  is: string;
  /** Bytes of data; all when absent. */
  data?: number;
  table?: Buffer;
  header?: Buffer;
  spoil?(file: string): void;
  allowEmpty?: boolean;
  wanted?: { fileSize?: number; blockSize?: number };
  state?: 'resume' | 'complete' | 'empty';
}

const someDone = table([0, 2], [4, 0], [8, 2]);
const allDone = table([0, 2], [4, 2], [8, 2]);
const noneDone = table([0, 0]);

test.for<Case>([
  { is: 'with some blocks', state: 'resume' },
  { is: 'of the first blocks only', table: table([0, 2], [4, 0]), data: 4, state: 'resume' },
  { is: 'with one record', table: table([0, 2]), allowEmpty: true },
  { is: 'with all blocks', table: allDone },
  { is: 'with all blocks, where that is welcome', table: allDone, allowEmpty: true, state: 'complete' },
  { is: 'with no block', table: noneDone, data: 0 },
  { is: 'with no block, where that is welcome', table: noneDone, data: 0, allowEmpty: true, state: 'empty' },
  { is: 'whose data ends before the last block that is done', data: 9, state: 'resume' },
  { is: 'whose data ends before each block that is done', data: 3 },
  { is: 'whose data is too long', data: 11 },
  { is: 'with an unknown state', table: table([0, 2], [4, 1]) },
  { is: 'with a block at the wrong place', table: table([0, 2], [5, 0]) },
  { is: 'with half a record', table: someDone.subarray(0, 30) },
  { is: 'with too many records', table: table([0, 2], [4, 0], [8, 2], [12, 0]) },
  { is: 'with another magic', header: header(1) },
  { is: 'of the next version', header: header(undefined, 2) },
  { is: 'of a longer file', header: header(undefined, 1, 11) },
  { is: 'with other blocks', wanted: { blockSize: 5 } },
  { is: 'with blocks of no size', wanted: { blockSize: 0 } },
  { is: 'with a short header', spoil: file => truncateSync(`${file}v1.hbmeta`, 19) },
  { is: 'without a table', spoil: file => rmSync(`${file}v1.hbcfg`) },
  {
    is: 'whose data is a link',
    spoil: file => {
      rmSync(`${file}.hbdl`);
      symlinkSync(`${file}v1.hbmeta`, `${file}.hbdl`);
    },
  },
])('a checkpoint $is is good for: $state', async ({ data = fileSize, wanted, state, ...given }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-checkpoint-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = path.join(folder, filename);
  writeFileSync(`${file}.hbdl`, Buffer.alloc(data));
  writeFileSync(`${file}v1.hbcfg`, given.table ?? someDone);
  writeFileSync(`${file}v1.hbmeta`, given.header ?? header());
  given.spoil?.(file);

  const info = { filename, fileSize, blockSize, ...wanted };
  const inspect = (isCurrent: () => boolean) =>
    inspectCheckpoint(folder, info, isCurrent, given.allowEmpty ?? false);
  expect((await inspect(() => true))?.state).toBe(state);
  expect(await inspect(() => false)).toBeUndefined();
});
