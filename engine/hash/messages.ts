/** What the threads that hash are told. */
export type HashOrder = { id: number; file: string | number; blockSize: number } | { stop: number };

/** What they answer. After "done", "failed" or "stopped" they don't touch the file any more. */
export type HashReport = { id: number } & (
  | { state: 'running'; hashed: number; size: number }
  | { state: 'done'; shas: string[]; size: number }
  | { state: 'failed'; code?: string; message: string }
  | { state: 'stopped' }
);
