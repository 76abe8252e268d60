import { gzipSync } from 'fflate';
import type { PageMessage } from '../messages';

const largeFrom = 256 * 1024;
const pieceLength = 256 * 1024;

interface Piece {
  text: string;
  isLast: boolean;
}

/**
 * Passes on what a page tells, in its order. The browser takes long over a long text, and the page stands still
 * meanwhile: large messages go packed and in pieces, one per turn.
 */
export class Outbox {
  private waiting: (string | Piece)[] = [];

  constructor(private readonly pass: (message: string) => void) {}

  isLarge(text: string): boolean {
    return text.length >= largeFrom;
  }

  add(message: PageMessage): void {
    const text = JSON.stringify(message);
    const isLarge = this.isLarge(text);
    const isBusy = this.waiting.length > 0;
    if (!isLarge && !isBusy) this.pass(text);
    else if (isLarge) this.waiting.push(...piecesOf(text));
    else this.waiting.push(text);
    if (isLarge && !isBusy) setTimeout(this.passNext);
  }

  /** At once, before the page itself stands still or goes. */
  passAll(): void {
    while (this.waiting.length) this.passOne();
  }

  private readonly passNext = (): void => {
    if (this.waiting.length) this.passOne();
    while (typeof this.waiting[0] === 'string') this.passOne();
    if (this.waiting.length) setTimeout(this.passNext);
  };

  private passOne(): void {
    const next = this.waiting.shift()!;
    if (typeof next === 'string') {
      this.pass(next);
      return;
    }
    const data = gzipSync(new TextEncoder().encode(next.text), { level: 1 }).toBase64();
    this.pass(JSON.stringify({ kind: 'piece', data, isLast: next.isLast } satisfies PageMessage));
  }
}

function piecesOf(message: string): Piece[] {
  const text = `{"message":${message}}`;
  const pieces: Piece[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + pieceLength;
    // Letters that take two places must not be torn apart.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end--;
    pieces.push({ text: text.slice(start, end), isLast: end >= text.length });
  }
  return pieces;
}
