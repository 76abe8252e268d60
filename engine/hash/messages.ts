/** What the threads that hash are told. */
export type HashOrder =
  | { clock: FileClock }
  | { id: number; file: string | number; blockSize: number; there?: number }
  /** The file has grown up to here; endless when all of it is there. */
  | { id: number; there: number }
  | { stop: number }
  | { id: number; readBack: string }
  | { id: number; read: string; size: number };

/**
 * Shared with the thread: whose file it is reading, and since when. One on a drive that no longer answers holds it for as
 * long as the system waits.
 */
export type FileClock = Float64Array<SharedArrayBuffer>;

/** What they answer. After all but "running" they don't touch the file any more. */
export type HashReport = { id: number } & (
  | { state: 'running'; hashed: number; size: number }
  | { state: 'done'; shas: string[]; size: number; version: FileVersion }
  | { state: 'failed'; code?: string; message: string }
  | { state: 'stopped' }
  | { state: 'readBack'; content?: FileContent }
  | { state: 'read'; read: ReadFile }
);

/** What tells a file, as it is at one moment, from every other; times in nanoseconds. */
export type FileMark = Record<'dev' | 'ino' | 'size' | 'mtimeNs' | 'ctimeNs' | 'birthtimeNs', bigint>;

/** Another one after each change of the content. */
export type FileVersion = Pick<FileMark, 'size' | 'mtimeNs' | 'ctimeNs' | 'birthtimeNs'>;

export interface ReadFile {
  ino: number;
  size: number;
  mtimeMs: number;
  /** Nothing of a file that has another size than expected. */
  bytes: Uint8Array<ArrayBuffer>;
}

/** A file as it was while it was read. */
export interface FileContent {
  version: FileMark;
  /** In lower-case hex. */
  sha1: string;
}
