/** What the threads that hash are told. */
export type HashOrder =
  | { id: number; file: string | number; blockSize: number }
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

/** A file as it was while it was read; times in nanoseconds. */
export interface FileContent {
  version: Record<'dev' | 'ino' | 'size' | 'mtimeNs' | 'ctimeNs' | 'birthtimeNs', bigint>;
  /** In lower-case hex. */
  sha1: string;
}
