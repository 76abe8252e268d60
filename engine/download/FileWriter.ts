import { writev } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import { keepPiece } from '../usedPieces';
import type { Backlog } from './Backlog';

interface Batch {
  position: number;
  pieces: Uint8Array[];
  bytes: number;
}

/** Larger single writes take the system longer for each byte, at times several times as long. */
const largestBatch = 2 ** 20;

/** Writes to one open file, one write at a time. What follows on something that still waits is written along with it. */
export class FileWriter {
  /** By the position where the next piece would follow on. */
  private readonly waiting = new Map<number, Batch>();
  private writing?: Promise<void>;
  private isClosed = false;
  private failure?: unknown;

  constructor(
    private readonly needs: {
      file: FileHandle;
      backlog: Backlog;
      onWritten: (position: number, bytes: number) => void;
      onError: (error: unknown) => void;
    },
  ) {}

  write(position: number, bytes: Uint8Array): Promise<void> | undefined {
    if (this.isClosed) return undefined;
    const before = this.waiting.get(position);
    const batch = before && before.bytes < largestBatch ? before : { position, pieces: [], bytes: 0 };
    if (batch === before) this.waiting.delete(position);
    batch.pieces.push(bytes);
    batch.bytes += bytes.length;
    this.waiting.set(position + bytes.length, batch);
    const room = this.needs.backlog.add(bytes.length);
    this.writing ??= this.writeAll();
    return room;
  }

  /** Ends when all bytes that were handed in are written; fails if any is not. */
  async settle(): Promise<void> {
    await this.writing;
    if (this.isClosed) throw this.failure ?? new Error('The file was closed before it was whole');
  }

  forgetWaiting(): void {
    for (const { bytes } of this.waiting.values()) this.needs.backlog.remove(bytes);
    this.waiting.clear();
  }

  /** Afterwards nothing is written any more. */
  async close(): Promise<void> {
    this.isClosed = true;
    this.forgetWaiting();
    await this.writing;
  }

  private async writeAll(): Promise<void> {
    for (const [end, batch] of this.waiting) {
      this.waiting.delete(end);
      try {
        await writeAt(this.needs.file.fd, batch);
        for (const piece of batch.pieces) keepPiece(piece);
        if (!this.isClosed) this.needs.onWritten(batch.position, batch.bytes);
      } catch (error) {
        this.isClosed = true;
        this.failure = error;
        this.forgetWaiting();
        this.needs.onError(error);
      } finally {
        this.needs.backlog.remove(batch.bytes);
      }
    }
    this.writing = undefined;
  }
}

/** A disk that is nearly full takes a part and tells the rest by the next write. */
async function writeAt(fd: number, { position, pieces, bytes }: Batch): Promise<void> {
  let left = pieces;
  for (let written = 0; written < bytes; ) {
    const count = await new Promise<number>((resolve, reject) =>
      writev(fd, left, position + written, (error, taken) => (error ? reject(error) : resolve(taken))),
    );
    written += count;
    if (written < bytes) left = skip(left, count);
  }
}

function skip(pieces: Uint8Array[], bytes: number): Uint8Array[] {
  let left = bytes;
  return pieces.flatMap(piece => {
    const skipped = Math.min(left, piece.length);
    left -= skipped;
    return skipped < piece.length ? [piece.subarray(skipped)] : [];
  });
}
