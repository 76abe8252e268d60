import { watch } from 'node:fs';
import { chmod, mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { giveUpAfter } from '../../../common/limit';

/** File managers have waited for 20 s, but not for 36. They leave out a standstill of the machine, too. */
const patienceMs = 15_000;
/** The page gives up by itself, unless it is gone or stuck. */
const pageDelayMs = 3000;
/** By then a file manager has copied whatever could be fetched in time, even to a slow stick. */
const copyingMs = 5 * 60_000;

interface Paste {
  /** Has a page fill the folder. */
  ask(folder: string, patienceMs: number): void;
  /** For cut files: the file manager has moved all of them away. */
  onTaken?(): void;
}

/**
 * Files for which a file manager waits. Each paste has a folder of its own, from which the file manager takes them after
 * the answer; nobody learns when it has copied them. So the folders stay until the next start, or `dropCopies`.
 */
export class PastedFiles {
  private readonly waiting = new Map<string, { answer(isWhole: boolean): void; onTaken?(): void }>();
  /** Folders whose files nobody moves away, and since when a file manager may be copying them. */
  private readonly copies = new Map<string, number>();
  private readonly isReady: Promise<unknown>;

  constructor(private readonly folder: string) {
    this.isReady = rm(folder, { recursive: true, force: true })
      .catch(() => {}) // what can't be removed is in nobody's way
      .then(() => mkdir(folder, { recursive: true, mode: 0o700 }));
    this.isReady.catch(() => {}); // told by each paste
  }

  /** Answers the paths of what lies at the top; nothing when not all has come in time. */
  async fetch({ ask, onTaken }: Paste): Promise<string[]> {
    await this.isReady;
    const folder = await mkdtemp(path.join(this.folder, 'paste-'));
    let stopLimit = () => {};
    const isWhole = await new Promise<boolean>(answer => {
      this.waiting.set(folder, { answer, onTaken });
      stopLimit = giveUpAfter(patienceMs + pageDelayMs, () => answer(false));
      ask(folder, patienceMs);
    });
    stopLimit();
    this.waiting.delete(folder);
    // Unfinished files are given to no file manager, so nobody is copying them.
    if (!isWhole) this.copies.set(folder, -Infinity);
    else if (!onTaken) this.copies.set(folder, performance.now());
    return isWhole ? (await readdir(folder)).map(name => path.join(folder, name)) : [];
  }

  /** Some of them may be private now. File managers may still be copying the last ones. */
  dropCopies(): void {
    for (const [folder, since] of this.copies) {
      // What can't be removed goes at the next start.
      const drop = () => void rm(folder, { recursive: true, force: true }).catch(() => {});
      setTimeout(drop, Math.max(0, since + copyingMs - performance.now())).unref();
    }
    this.copies.clear();
  }

  /** No page fills the folders any more for which file managers wait. */
  giveUp(): void {
    for (const { answer } of this.waiting.values()) answer(false);
  }

  /** Answers whether the file manager has got the files: of cut ones, when it has taken them away. */
  async handOver(folder: string, isWhole: boolean): Promise<boolean> {
    const paste = this.waiting.get(folder);
    if (!paste) return false;
    // Before the answer: what is moved at once would be missed.
    const isTaken = isWhole && paste.onTaken ? untilEmpty(folder) : isWhole;
    paste.answer(isWhole);
    if (!(await isTaken)) return false;
    if (paste.onTaken) {
      // Whoever takes the paste back in the file manager would move the files here, where they go at the next start.
      await chmod(folder, 0o500).catch(() => {});
      paste.onTaken();
    }
    return true;
  }
}

/** False when the folder is gone itself: then nobody knows where its files are. */
function untilEmpty(folder: string): Promise<boolean> {
  return new Promise(resolve => {
    const end = (isEmpty: boolean) => {
      watcher.close();
      resolve(isEmpty);
    };
    const look = () =>
      readdir(folder).then(
        names => {
          if (!names.length) end(true);
        },
        () => end(false),
      );
    const watcher = watch(folder, { persistent: false }, look);
    watcher.on('error', () => end(false));
  });
}
