/**
 * The three files beside the target that let a download go on: its data, each block at its own place; a table that
 * tells which blocks are there; a header that tells what the table is about. Numbers are little-endian.
 */

export const headerBytes = 20;
/** A record of the table: the block's offset (8 bytes) and its state (4 bytes). */
export const recordBytes = 12;
export const blockPending = 0;
export const blockDone = 2;

const magic = 0x464d4b5a;
const version = 1;

export interface CheckpointNames {
  data: string;
  table: string;
  header: string;
}

/** `target` is a name or a path. */
export function checkpointNames(target: string): CheckpointNames {
  return { data: `${target}.hbdl`, table: `${target}v1.hbcfg`, header: `${target}v1.hbmeta` };
}

export const isCheckpointName = (name: string): boolean => /\.hb(dl|cfg|meta)$/.test(name);

export function checkpointHeader(fileSize: number, blockSize: number): Buffer {
  const header = Buffer.alloc(headerBytes);
  header.writeUInt32LE(magic, 0);
  header.writeUInt32LE(version, 4);
  header.writeBigUInt64LE(BigInt(fileSize), 8);
  header.writeUInt32LE(blockSize, 16);
  return header;
}

/** A table of which no block is done. */
export function checkpointTable(fileSize: number, blockSize: number): Buffer {
  const blocks = Math.ceil(fileSize / blockSize);
  const table = Buffer.alloc(blocks * recordBytes);
  for (let block = 0; block < blocks; block++)
    table.writeBigUInt64LE(BigInt(block * blockSize), block * recordBytes);
  return table;
}

/** The state of a record, or undefined when it isn't the record of this block. */
export function blockState(record: Buffer, offset: number): number | undefined {
  if (record.readBigUInt64LE(0) !== BigInt(offset)) return undefined;
  const state = record.readUInt32LE(8);
  return state === blockPending || state === blockDone ? state : undefined;
}
