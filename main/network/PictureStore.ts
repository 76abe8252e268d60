import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Headers } from '../../shell/types';

export interface Picture {
  headers: Headers;
  body: Uint8Array;
}

interface Limits {
  ageMs: number;
  bytes: number;
}

const standardLimits: Limits = { ageMs: 30 * 24 * 60 * 60 * 1000, bytes: 512 * 1024 * 1024 };

/** Keeps pictures by their address, one file each. When they get too many, the oldest go. */
export class PictureStore {
  /** Names and sizes of the files, the oldest first. */
  private files: Promise<Map<string, number>> | undefined;

  constructor(
    private readonly folder: string,
    private readonly limits = standardLimits,
  ) {}

  async get(url: string): Promise<Picture | undefined> {
    const file = this.fileOf(url);
    try {
      if (Date.now() - (await stat(file)).mtimeMs > this.limits.ageMs) return undefined;
      return parse(await readFile(file));
    } catch {
      return undefined;
    }
  }

  async save(url: string, picture: Picture): Promise<void> {
    const files = await (this.files ??= this.list());
    const file = this.fileOf(url);
    const content = format(picture);
    await mkdir(this.folder, { recursive: true });
    await writeFile(file, content, { mode: 0o600 });
    const name = path.basename(file);
    files.delete(name);
    files.set(name, content.length);
    await this.dropOldest(files);
  }

  async clear(): Promise<void> {
    this.files = undefined;
    await rm(this.folder, { recursive: true, force: true });
  }

  private async dropOldest(files: Map<string, number>): Promise<void> {
    let total = 0;
    for (const size of files.values()) total += size;
    for (const [name, size] of files) {
      if (total <= this.limits.bytes) return;
      total -= size;
      files.delete(name);
      await rm(path.join(this.folder, name), { force: true });
    }
  }

  private async list(): Promise<Map<string, number>> {
    const names = await readdir(this.folder).catch(() => []);
    const found = await Promise.all(
      names.map(async name => {
        const { mtimeMs, size } = await stat(path.join(this.folder, name));
        return { name, mtimeMs, size };
      }),
    );
    found.sort((a, b) => a.mtimeMs - b.mtimeMs);
    return new Map(found.map(({ name, size }) => [name, size]));
  }

  private fileOf(url: string): string {
    return path.join(this.folder, createHash('sha256').update(url).digest('hex'));
  }
}

/** One line with the headers and the body's length, then the body: a file cut short is known by its length. */
function format({ headers, body }: Picture): Buffer {
  return Buffer.concat([Buffer.from(`${JSON.stringify({ headers, length: body.length })}\n`), body]);
}

function parse(content: Buffer): Picture | undefined {
  const end = content.indexOf('\n');
  const { headers, length } = JSON.parse(content.toString('utf8', 0, end)) as {
    headers: Headers;
    length: number;
  };
  const body = content.subarray(end + 1);
  return body.length === length ? { headers, body } : undefined;
}
