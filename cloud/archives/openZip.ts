import { openAsBlob } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import path from 'node:path';
import { BlobReader, type Entry, type FileEntry, ZipReader } from '@zip.js/zip.js';
import { decodeText } from '../media/decodeText';
import type { Archive, Extraction } from './Archive';

const lineFeed = 10;

export async function openZip(file: string): Promise<Archive> {
  const reader = new ZipReader(new BlobReader(await openAsBlob(file)), { useWebWorkers: false });
  const stored = await reader.getEntries({ strictness: 'tolerant' });
  const names = namesOf(stored);
  return {
    entries: stored.map(({ directory, symlink, uncompressedSize, encrypted }, place) => ({
      name: names[place]!,
      isDir: directory,
      isLink: symlink,
      size: uncompressedSize,
      isEncrypted: encrypted,
    })),
    async *extract({ wanted, folder, password, signal }: Extraction) {
      for (const place of wanted) {
        const entry = stored[place] as FileEntry;
        const draft = writerOf(path.join(folder, String(place)), entry.uncompressedSize);
        await entry.getData(draft, { password: password || undefined, signal, checkCrc32: true });
        yield place;
      }
    },
  };
}

/** Chinese Windows writes names in its own encoding. All together they tell it better than each by itself. */
function namesOf(entries: Entry[]): string[] {
  const isClear = ({ filenameUTF8, extraFieldUnicodePath }: Entry) =>
    filenameUTF8 || Boolean(extraFieldUnicodePath?.valid);
  const unclear = entries.filter(entry => !isClear(entry)).map(({ rawFilename }) => rawFilename);
  const lines = unclear.flatMap(name => [name.filter(byte => byte !== lineFeed), [lineFeed]]);
  const decoded = decodeText(Buffer.concat(lines.map(line => Buffer.from(line)))).split('\n');
  return entries.map(entry => (isClear(entry) ? entry.filename : decoded.shift()!));
}

/** Takes no more than the archive has announced. */
function writerOf(draft: string, size: number): WritableStream<Uint8Array> {
  let opening: Promise<FileHandle> | undefined;
  // With a wrong password nothing is ever written, and nobody would close the file.
  const file = () => (opening ??= open(draft, 'w'));
  let left = size;
  return new WritableStream({
    async write(part) {
      left -= part.length;
      if (left < 0) throw new Error('An entry of the archive is longer than it says.');
      await (await file()).writeFile(part);
    },
    close: async () => (await file()).close(),
    abort: async () => (await opening)?.close(),
  });
}
