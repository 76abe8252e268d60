import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type FileHandle, open } from 'node:fs/promises';
import path from 'node:path';
import { PassThrough } from 'node:stream';
import { promisify } from 'node:util';
import { MissingProgramError } from '../media/MissingProgramError';
import type { Archive, Extraction, StoredEntry } from './Archive';

const program = '7zz';

export async function open7z(file: string): Promise<Archive> {
  const entries = readList(await list(file));
  return { entries, extract: extraction => extract(file, entries, extraction) };
}

async function list(file: string): Promise<string> {
  const running = promisify(execFile)(program, ['l', '-slt', '-ba', '-sccUTF-8', '--', file], {
    maxBuffer: 1024 ** 3,
  });
  // If the names are encrypted, it asks for the password.
  running.child.stdin!.end();
  return (await running.catch(nameMissing)).stdout;
}

function nameMissing(error: NodeJS.ErrnoException): never {
  throw error.code === 'ENOENT' ? new MissingProgramError(program, '7zip') : error;
}

/** One paragraph an entry, one line a property. */
const readList = (text: string): StoredEntry[] =>
  text
    .split(/\n\n+/)
    .filter(paragraph => paragraph.trim())
    .map(paragraph => {
      const property = (name: string) => new RegExp(`^${name} = (.*)$`, 'm').exec(paragraph)?.[1] ?? '';
      // "D drwxr-xr-x"; Windows' own part comes first, where L is a link.
      const [own = '', unix = ''] = property('Attributes').split(' ');
      return {
        name: property('Path'),
        isDir: own.includes('D'),
        isLink: own.includes('L') || unix.startsWith('l'),
        size: Number(property('Size')),
        isEncrypted: property('Encrypted') === '+',
      };
    });

/** The program writes all contents into one stream, one after the other, and their sizes tell where each ends. */
async function* extract(
  file: string,
  entries: StoredEntry[],
  { wanted, folder, password, signal }: Extraction,
): AsyncGenerator<number> {
  const running = spawn(program, ['x', '-so', '-bd', '--', file], {
    signal,
    stdio: ['pipe', 'pipe', 'ignore'],
  });
  const ended = once(running, 'close');
  ended.catch(() => {});
  // It reads the password only if it needs one, and may have ended before.
  running.stdin.on('error', () => {});
  running.stdin.end(`${password}\n`);
  // What nobody has begun to read when a program ends is thrown away.
  const content = new Cutter(running.stdout.pipe(new PassThrough()));
  try {
    for (const [place, { isDir, size }] of entries.entries()) {
      if (isDir) continue;
      const draft = wanted.has(place) ? await open(path.join(folder, String(place)), 'w') : undefined;
      await content.move(size, draft).finally(() => draft?.close());
      if (draft) yield place;
    }
    // Only now it says whether all contents were right.
    const [code] = await ended;
    if (code !== 0) throw new Error(`${program} ended with ${code}.`);
  } finally {
    running.kill();
  }
}

/** Cuts a stream into pieces of known length. */
class Cutter {
  private readonly parts: AsyncIterator<Buffer>;
  private rest: Buffer = Buffer.alloc(0);

  constructor(source: AsyncIterable<Buffer>) {
    this.parts = source[Symbol.asyncIterator]();
  }

  /** Without a target the piece is dropped. */
  async move(size: number, target: FileHandle | undefined): Promise<void> {
    for (let left = size; left > 0; ) {
      if (!this.rest.length) {
        const { value, done } = await this.parts.next();
        if (done) throw new Error('The archive ends too early.');
        this.rest = value;
      }
      const piece = this.rest.subarray(0, left);
      this.rest = this.rest.subarray(piece.length);
      left -= piece.length;
      await target?.writeFile(piece);
    }
  }
}
