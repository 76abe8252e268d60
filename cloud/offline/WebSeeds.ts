import { createHash } from 'node:crypto';
import { Refusal } from '../refusal';
import type { Torrent } from '../store/OfflineTable';
import { ask } from './ask';
import type { Part } from './piecesOf';

/** The web servers that have a torrent's files. One that fails, or has something else, isn't asked again. */
export class WebSeeds {
  private readonly left: string[];

  constructor(
    private readonly torrent: Torrent,
    private readonly signal: AbortSignal,
  ) {
    this.left = [...torrent.seeds];
  }

  /** The good content of a piece. Tells how much of it has come so far. */
  async fetch(piece: number, parts: Part[], onBytes: (received: number) => void): Promise<Buffer> {
    for (;;) {
      try {
        return await this.fetchFrom(this.left[0]!, piece, parts, onBytes);
      } catch (error) {
        if (this.signal.aborted || this.left.length === 1) throw error;
        this.left.shift();
      }
    }
  }

  private async fetchFrom(
    seed: string,
    piece: number,
    parts: Part[],
    onBytes: (received: number) => void,
  ): Promise<Buffer> {
    const content: Uint8Array[] = [];
    let received = 0;
    for (const part of parts) {
      for await (const bytes of this.part(this.addressOf(seed, part.file), part)) {
        content.push(bytes);
        received += bytes.length;
        onBytes(received);
      }
    }
    const whole = Buffer.concat(content);
    if (createHash('sha1').update(whole).digest('hex') === this.torrent.pieces[piece]) return whole;
    throw new Refusal(25300, '文件校验失败');
  }

  /** A server may send the whole file, or go on without an end. */
  private async *part(address: string, { from, to }: Part): AsyncGenerator<Uint8Array> {
    const { status, body } = await ask(address, this.signal, { range: `bytes=${from}-${to - 1}` });
    let at = status === 206 ? from : 0;
    for await (const bytes of body ?? []) {
      yield bytes.subarray(Math.max(0, from - at), Math.max(0, to - at));
      at += bytes.length;
      if (at >= to) return;
    }
  }

  /** A seed is the folder that the torrent's own lies in; of a single file it may be the file itself. */
  private addressOf(seed: string, file: number): string {
    const { hasDir, files } = this.torrent;
    if (!hasDir && !seed.endsWith('/')) return seed;
    const path = files[file]!.path.map(encodeURIComponent).join('/');
    return `${seed.replace(/\/$/, '')}/${path}`;
  }
}
