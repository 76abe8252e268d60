import type { HashThreads } from '../hash/HashThreads';
import type { Backlog } from './Backlog';
import type { EarlySync } from './EarlySync';
import type { PartFiles } from './PartFiles';
import type { Placer } from './Placer';
import type { Placed } from './placing';
import type { Range } from './ranges';

/** Where a download's bytes go until the file is whole. */
export interface Output {
  /** Infinite while the size isn't known. */
  readonly blockSize: number;
  readonly missing: Range[];
  /** Until the answer settles, no more should come. Beginning at 0 again means beginning anew. */
  write(position: number, bytes: Uint8Array): Promise<void> | undefined;
  /** All bytes were handed over. */
  place(): Promise<Placed>;
  /** Fails when the file is no longer where it was. */
  check?(): Promise<void>;
  /** Ends without the target. Keeps only what can be continued, and writes nothing afterwards. */
  close(): Promise<void>;
}

/** What all outputs share. */
export interface Disk {
  backlog: Backlog;
  parts: PartFiles;
  placer: Placer;
  threads: HashThreads;
  earlySync: EarlySync;
}
