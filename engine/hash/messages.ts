/** What the threads that hash are told. */
export type HashOrder =
  | { id: number; file: string | number; blockSize: number; there?: number }
  /** The file has grown up to here; endless when all of it is there. */
  | { id: number; there: number }
  | { stop: number }
  | { id: number; readBack: string };

/** What they answer. After "done", "failed", "stopped" or "readBack" they don't touch the file any more. */
export type HashReport = { id: number } & (
  | { state: 'running'; hashed: number; size: number }
  | { state: 'done'; shas: string[]; size: number }
  | { state: 'failed'; code?: string; message: string }
  | { state: 'stopped' }
  | { state: 'readBack'; content?: FileContent }
);

/** What tells a file, as it is at one moment, from every other; times in nanoseconds. */
export type FileMark = Record<'dev' | 'ino' | 'size' | 'mtimeNs' | 'ctimeNs' | 'birthtimeNs', bigint>;

/** A file as it was while it was read. */
export interface FileContent {
  version: FileMark;
  /** In lower-case hex. */
  sha1: string;
}
