import { createReadStream, createWriteStream, fstatSync, read } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { type Entry, fromRandomAccessReaderPromise, RandomAccessReader, type ZipFile } from 'yauzl';
import { flush } from '../../storage/flush';

const fileKind = 0o170000;
const plainFile = 0o100000;
const isExecutable = 0o100;

/** So many files are written at once, so that the disk always has something to do. */
const atOnce = 16;

/** The library's own reader never ends when one of several files can't be written. */
class OpenFile extends RandomAccessReader {
  constructor(private readonly fd: number) {
    super();
  }

  override _readStreamForRange(start: number, end: number) {
    const leaveOpen = (_fd: number, done?: (error: null) => void) => done?.(null);
    return createReadStream('', { fd: this.fd, fs: { read, close: leaveOpen }, start, end: end - 1 });
  }
}

/** Unpacks an open zip file into a new folder. All is on the disk when this ends; a failure leaves nothing behind. */
export async function unpackPackage(fd: number, into: string, signal?: AbortSignal): Promise<void> {
  const options = { autoClose: false, lazyEntries: true, strictFileNames: true };
  const zip = await fromRandomAccessReaderPromise(new OpenFile(fd), fstatSync(fd).size, options);
  try {
    const entries: { entry: Entry; target: string }[] = [];
    for await (const entry of zip.eachEntry())
      entries.push({ entry, target: path.join(into, entry.fileName) });
    const folders = new Set([into, ...entries.map(({ target }) => path.dirname(target))]);
    for (const folder of folders) await mkdir(folder, { recursive: true });
    await forEach(entries, async ({ entry, target }) => {
      signal?.throwIfAborted();
      await writeEntry(zip, entry, target);
    });
    // Only now: the first of them takes most of the others along.
    await forEach([...entries.map(({ target }) => target), ...folders], flush);
  } catch (error) {
    await rm(into, { recursive: true, force: true });
    throw error;
  }
}

/** Some at a time. Nothing is under way any more when it ends, also when it fails. */
async function forEach<Item>(items: Item[], work: (item: Item) => Promise<void>): Promise<void> {
  const waiting = items.values();
  const results = await Promise.allSettled(
    Array.from({ length: atOnce }, async () => {
      for (const item of waiting) await work(item);
    }),
  );
  const failed = results.find(result => result.status === 'rejected');
  if (failed) throw failed.reason;
}

async function writeEntry(zip: ZipFile, entry: Entry, target: string): Promise<void> {
  const attributes = entry.externalFileAttributes >>> 16;
  if (entry.fileName.endsWith('/') || (attributes & fileKind) !== plainFile) {
    throw new Error(`The package holds more than plain files: ${entry.fileName}`);
  }
  const mode = attributes & isExecutable ? 0o755 : 0o644;
  await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(target, { flags: 'wx', mode }));
}
