import { createWriteStream } from 'node:fs';
import { mkdir, open, rm } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { type Entry, fromFdPromise, type ZipFile } from 'yauzl';

const fileKind = 0o170000;
const plainFile = 0o100000;
const isExecutable = 0o100;

/** The disk and the threads behind it are busy with one while others wait. */
const atOnce = 16;

/** Unpacks an open zip file into a new folder. All is on the disk when this ends; a failure leaves nothing behind. */
export async function unpackPackage(fd: number, into: string, signal?: AbortSignal): Promise<void> {
  const zip = await fromFdPromise(fd, { autoClose: false, lazyEntries: true, strictFileNames: true });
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

async function flush(fileOrFolder: string): Promise<void> {
  const opened = await open(fileOrFolder);
  try {
    await opened.sync();
  } finally {
    await opened.close();
  }
}
