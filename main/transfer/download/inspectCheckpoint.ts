import { blockDone, blockState, checkpointHeader, headerBytes, recordBytes } from '../../../engine';
import { checkpointPaths, lookAt } from './checkpointFiles';
import type { CheckpointFile, CheckpointInspection } from './DownloadRecord';
import { readFully, readSeenFile } from './readSeenFile';

const recordsAtOnce = 4096;
const largestBlock = 2 ** 31 - 1;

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
  const records = Number(table.version.size) / recordBytes;
  if ((dataBytes === 0 && !allowEmpty) || dataBytes > fileSize) return undefined;
  if (!Number.isInteger(records) || records < (allowEmpty ? 1 : 2) || records > blocks) return undefined;
  if (Number(header.version.size) !== headerBytes || !isCurrent()) return undefined;

  const isOurs = await readSeenFile(header, async handle => {
    const bytes = Buffer.alloc(headerBytes);
    return (await readFully(handle, bytes, 0)) && bytes.equals(checkpointHeader(fileSize, blockSize));
  });
  if (!isOurs || !isCurrent()) return undefined;
  const isThere = (block: number) => Math.min((block + 1) * blockSize, fileSize) <= dataBytes;
  const done = await countDone(table, records, blockSize, isThere, isCurrent);
  if (done === undefined) return undefined;
  const state = done === 0 ? 'empty' : done === blocks ? 'complete' : 'resume';
  const isUsable = state === 'resume' ? records >= 2 : allowEmpty;
  return isUsable ? { files: [data, table, header], state } : undefined;
}

/** Nothing for a table that can't be right. */
function countDone(
  table: CheckpointFile,
  records: number,
  blockSize: number,
  isThere: (block: number) => boolean,
  isCurrent: () => boolean,
): Promise<number | undefined> {
  return readSeenFile(table, async handle => {
    let done = 0;
    for (let first = 0; first < records; first += recordsAtOnce) {
      const bytes = Buffer.alloc(Math.min(recordsAtOnce, records - first) * recordBytes);
      if (!isCurrent() || !(await readFully(handle, bytes, first * recordBytes))) return undefined;
      for (let at = 0; at < bytes.length; at += recordBytes) {
        const block = first + at / recordBytes;
        const state = blockState(bytes.subarray(at), block * blockSize);
        const isMissing = state === blockDone && !isThere(block);
        // After a power cut the last blocks may never have been on the disk. Without the first, the data is another's.
        if (state === undefined || (isMissing && !done)) return undefined;
        if (state === blockDone && !isMissing) done++;
      }
    }
    return done;
  });
}
