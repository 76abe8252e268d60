import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { checkpointPaths, lookAt } from './checkpointFiles';
import type { CheckpointFile, CheckpointInspection } from './DownloadRecord';
import { sameFileVersion } from './fileVersion';

const magic = 0x464d4b5a;
const headerBytes = 20;
const entryBytes = 12;
const entriesAtOnce = 4096;
const largestBlock = 2 ** 31 - 1;
const pending = 0;
const done = 2;

interface Wanted {
  filename: string;
  fileSize: number;
  blockSize: number;
}

/**
 * What the checkpoint beside a target is good for. None when it isn't whole or belongs to another file, and when
 * `isCurrent` says that nobody waits for the answer any more. `allowEmpty` takes the ones with all or no blocks too.
 */
export async function inspectCheckpoint(
  directory: string,
  wanted: Wanted,
  isCurrent: () => boolean,
  allowEmpty: boolean,
): Promise<CheckpointInspection | undefined> {
  try {
    return await inspect(directory, wanted, isCurrent, allowEmpty);
  } catch {
    return undefined;
  }
}

async function inspect(
  directory: string,
  { filename, fileSize, blockSize }: Wanted,
  isCurrent: () => boolean,
  allowEmpty: boolean,
): Promise<CheckpointInspection | undefined> {
  if (!Number.isInteger(blockSize) || blockSize <= 0 || blockSize > largestBlock) return undefined;
  const blocks = Math.trunc((fileSize - 1) / blockSize) + 1;
  const files = checkpointPaths(directory, filename).map(filePath => ({
    filePath,
    version: lookAt(filePath)!,
  }));
  if (!files.every(file => file.version?.isFile())) return undefined;
  const [data, table, header] = files as CheckpointInspection['files'];
  const dataBytes = Number(data.version.size);
  const entries = Number(table.version.size) / entryBytes;
  if ((dataBytes === 0 && !allowEmpty) || dataBytes > fileSize) return undefined;
  if (!Number.isInteger(entries) || entries < (allowEmpty ? 1 : 2) || entries > blocks) return undefined;
  if (Number(header.version.size) !== headerBytes || !isCurrent()) return undefined;

  const isOurs = await read(header, async handle => {
    const bytes = await readNext(handle, headerBytes);
    return (
      bytes.readUInt32LE(0) === magic &&
      bytes.readUInt32LE(4) === 1 &&
      bytes.readBigUInt64LE(8) === BigInt(fileSize) &&
      bytes.readUInt32LE(16) === blockSize
    );
  });
  if (!isOurs || !isCurrent()) return undefined;

  const doneBlocks = await read(table, async handle => {
    let count = 0;
    for (let first = 0; first < entries; first += entriesAtOnce) {
      if (!isCurrent()) return undefined;
      const bytes = await readNext(handle, Math.min(entriesAtOnce, entries - first) * entryBytes);
      for (let at = 0; at < bytes.length; at += entryBytes) {
        const offset = (first + at / entryBytes) * blockSize;
        const state = bytes.readUInt32LE(at + 8);
        if (bytes.readBigUInt64LE(at) !== BigInt(offset) || (state !== pending && state !== done))
          return undefined;
        if (state === pending) continue;
        if (Math.min(offset + blockSize, fileSize) > dataBytes) return undefined;
        count++;
      }
    }
    return count;
  });
  if (doneBlocks === undefined) return undefined;
  const state = doneBlocks === 0 ? 'empty' : doneBlocks === blocks ? 'complete' : 'resume';
  const isUsable = state === 'resume' ? entries >= 2 : allowEmpty;
  return isUsable ? { files: [data, table, header], state } : undefined;
}

const careful = (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

/** Nothing when it is no longer the file that was looked at. */
async function read<Answer>(
  { filePath, version }: CheckpointFile,
  work: (handle: FileHandle) => Promise<Answer>,
): Promise<Answer | undefined> {
  const handle = await open(filePath, constants.O_RDONLY | careful);
  try {
    const opened = await handle.stat({ bigint: true });
    return opened.isFile() && sameFileVersion(version, opened, 'handle') ? await work(handle) : undefined;
  } finally {
    await handle.close();
  }
}

async function readNext(handle: FileHandle, length: number): Promise<Buffer> {
  const buffer = Buffer.alloc(length);
  for (let filled = 0; filled < length; ) {
    const { bytesRead } = await handle.read(buffer, filled, length - filled, null);
    if (bytesRead === 0) throw new Error('the file ends too early');
    filled += bytesRead;
  }
  return buffer;
}
