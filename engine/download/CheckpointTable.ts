/*
 * Keeps one record per block in memory and in a table file, next to a header file that fits only
 * one size and block size. An earlier table is taken over when header and records agree with the
 * wanted file; otherwise the caller creates both anew. Marking a block changes the buffer at once
 * and the disk a little later, one write at a time. Blocks are to be marked after their bytes are
 * written, and none after the table is closed.
 */
import { constants } from 'node:fs';
import { type FileHandle, open, readFile, rm } from 'node:fs/promises';
import {
  blockDone,
  blockPending,
  blockState,
  type CheckpointNames,
  checkpointHeader,
  checkpointTable,
  recordBytes,
} from './checkpointFormat';
import type { Range } from './ranges';

interface About {
  size: number;
  blockSize: number;
  dataBytes: number;
  onError: (error: unknown) => void;
}

/** Tells on the disk which blocks of a file are there. */
export class CheckpointTable {
  /** Blocks that the file on the disk doesn't tell yet. */
  private unsaved?: Range;
  /**
   * Set while a save runs, so that no two writes to the table overlap.
   */
  private saving?: Promise<void>;

  private constructor(
    private readonly file: FileHandle,
    private readonly records: Buffer,
    private readonly onError: (error: unknown) => void,
  ) {}

  /** The table of an earlier run, if it is about the same file. */
  static async reopen(names: CheckpointNames, about: About): Promise<CheckpointTable | undefined> {
    const known = await readKnown(names, about);
    if (!known) return undefined;
    const file = await open(names.table, constants.O_RDWR | constants.O_NOFOLLOW);
    const records = checkpointTable(about.size, about.blockSize);
    // A shorter table is valid too: the blocks it lacks keep the state that a fresh table gives
    // them.
    known.copy(records);
    await file.write(records, 0, records.length, 0);
    return new CheckpointTable(file, records, about.onError);
  }

  static async create(names: CheckpointNames, about: About): Promise<CheckpointTable> {
    const records = checkpointTable(about.size, about.blockSize);
    const header = await writeNew(names.header, checkpointHeader(about.size, about.blockSize));
    await header.close();
    return new CheckpointTable(await writeNew(names.table, records), records, about.onError);
  }

  isDone(block: number): boolean {
    return this.records.readUInt32LE(block * recordBytes + 8) === blockDone;
  }

  /**
   * While a write runs, marks gather in one range with its end excluded: block 5 gives 5 to 6,
   * then block 3 gives 3 to 6. Record 4 is written along as it stands.
   */
  markDone(block: number): void {
    this.records.writeUInt32LE(blockDone, block * recordBytes + 8);
    const { start, end } = this.unsaved ?? { start: block, end: block };
    this.unsaved = { start: Math.min(start, block), end: Math.max(end, block + 1) };
    this.saving ??= this.save();
  }

  async close(): Promise<void> {
    await this.saving;
    await this.file.close();
  }

  private async save(): Promise<void> {
    try {
      while (this.unsaved) {
        const start = this.unsaved.start * recordBytes;
        const length = this.unsaved.end * recordBytes - start;
        // Cleared before the write, so that a block marked meanwhile opens a new range and the
        // loop comes round again.
        this.unsaved = undefined;
        await this.file.write(this.records, start, length, start);
      }
    } catch (error) {
      this.onError(error);
    }
    this.saving = undefined;
  }
}

async function readKnown(names: CheckpointNames, { size, blockSize, dataBytes }: About) {
  const header = await readFile(names.header).catch(() => undefined);
  if (!header?.equals(checkpointHeader(size, blockSize))) return undefined;
  const records = await readFile(names.table).catch(() => undefined);
  // With 5 MiB in blocks of 2 MiB there are at most 3 records. If the data file has only 4.5 MiB,
  // the third block, which ends at 5, goes back to pending below.
  const blocks = Math.ceil(size / blockSize);
  if (!records?.length || records.length % recordBytes || records.length > blocks * recordBytes)
    return undefined;
  for (let at = 0; at < records.length; at += recordBytes) {
    const offset = (at / recordBytes) * blockSize;
    const state = blockState(records.subarray(at, at + recordBytes), offset);
    if (state === undefined) return undefined;
    // After a power cut it can tell of data that was never on the disk.
    if (state === blockDone && Math.min(offset + blockSize, size) > dataBytes)
      records.writeUInt32LE(blockPending, at + 8);
  }
  return records;
}

async function writeNew(name: string, content: Buffer): Promise<FileHandle> {
  await rm(name, { force: true });
  // Fails if something has appeared under the name since the removal, instead of overwriting it.
  const file = await open(name, 'wx+');
  try {
    await file.writeFile(content);
    return file;
  } catch (error) {
    await file.close();
    throw error;
  }
}
