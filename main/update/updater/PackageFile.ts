import { createHash } from 'node:crypto';
import { constants } from 'node:fs';
import { type FileHandle, mkdir, open, readdir, rm, stat, statfs } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Release } from './releaseManifest';

const mostAtOnce = 1024 * 1024;
/** A slow line gets less at once, or no part would ever come in time. */
const leastAtOnce = 64 * 1024;
const wantedMsPerPart = 3000;

export type FetchPart = (from: number, to: number) => Promise<Uint8Array>;

/** Where a package lies on its way, and until its version runs. */
export const packagePath = (userData: string, sha256: string) =>
  path.join(userData, 'updates', `${sha256}.part`);

/** The package of a release on its way to this machine. What has come stays for the next try. */
export class PackageFile {
  readonly path: string;

  constructor(
    userData: string,
    private readonly release: Release,
  ) {
    this.path = packagePath(userData, release.sha256);
  }

  /** Opened for reading, and its content is the one that was signed. */
  async fetch(getPart: FetchPart, onBytes: (transferred: number) => void): Promise<FileHandle> {
    await this.removeOthers();
    const file = await open(this.path, constants.O_RDWR | constants.O_CREAT, 0o600);
    try {
      await this.fill(file, getPart, onBytes);
      const hash = createHash('sha256');
      await pipeline(file.createReadStream({ start: 0, autoClose: false, highWaterMark: mostAtOnce }), hash);
      if (hash.digest('hex') !== this.release.sha256) {
        await this.remove();
        throw new Error('安装包与更新清单不符');
      }
      return file;
    } catch (error) {
      await file.close();
      throw error;
    }
  }

  async remove(): Promise<void> {
    await rm(this.path, { force: true });
  }

  private async fill(file: FileHandle, getPart: FetchPart, onBytes: (transferred: number) => void) {
    const { size } = this.release;
    let { size: done } = await file.stat();
    if (done > size) await file.truncate((done = 0));
    for (let atOnce = leastAtOnce; done < size; ) {
      const began = performance.now();
      const part = await getPart(done, Math.min(done + atOnce, size) - 1);
      // A disk that fills up takes less.
      done += (await file.write(part, 0, part.length, done)).bytesWritten;
      onBytes(done);
      const fitting = (part.length / (performance.now() - began)) * wantedMsPerPart;
      atOnce = Math.round(Math.min(Math.max(fitting, leastAtOnce), mostAtOnce));
    }
  }

  /** Of earlier releases: nobody asks for them any more. */
  private async removeOthers(): Promise<void> {
    const folder = path.dirname(this.path);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    for (const name of await readdir(folder)) {
      const file = path.join(folder, name);
      if (file !== this.path) await rm(file, { recursive: true, force: true });
    }
  }

  /** How much of it is here already. */
  async received(): Promise<number> {
    const about = await stat(this.path).catch(() => undefined);
    return about?.size ?? 0;
  }
}

export async function freeBytes(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}
