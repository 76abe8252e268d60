import type { PageMessage } from '../messages';

/**
 * The library makes large tables as soon as it is loaded. Each document would pay for them before it begins, and few ever
 * pack anything: so it is loaded by the first that does, and at once, since a page may be about to go.
 */
declare const require: (file: './gzip') => typeof import('./gzip');

const largeFrom = 128 * 1024;
const pieceLength = 128 * 1024;

/** The parts of a large message, written one after the other. The last one is its answer. */
type Pieces = Generator<string, string>;

/**
 * Passes on what a page tells, in its order. The browser takes long over a long text, and the page stands still
 * meanwhile: large messages go packed and in pieces, one per turn.
 */
export class Outbox {
  private waiting: (string | Pieces)[] = [];

  constructor(private readonly pass: (message: string) => void) {}

  isLarge(text: string): boolean {
    return text.length >= largeFrom;
  }

  add(message: PageMessage): void {
    const { frame, longTexts } = this.takeOutLongTexts(message);
    const text = JSON.stringify(frame);
    const isLarge = longTexts.length > 0 || this.isLarge(text);
    const isBusy = this.waiting.length > 0;
    if (!isLarge && !isBusy) this.pass(text);
    else this.waiting.push(isLarge ? piecesOf(text, longTexts) : text);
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
    const [next] = this.waiting;
    if (typeof next === 'string') {
      this.waiting.shift();
      this.pass(next);
      return;
    }
    const { value, done: isLast = false } = next!.next();
    if (isLast) this.waiting.shift();
    const { gzipSync } = require('./gzip');
    const data = gzipSync(new TextEncoder().encode(value), { level: 1 }).toBase64();
    this.pass(JSON.stringify({ kind: 'piece', data, isLast } satisfies PageMessage));
  }

  /** Long texts among the arguments, or in one of them, are written when their turn comes. */
  private takeOutLongTexts(message: PageMessage): { frame: PageMessage; longTexts: string[] } {
    const longTexts: string[] = [];
    if (!('args' in message)) return { frame: message, longTexts };
    const leaveGaps = (value: unknown): unknown => {
      if (typeof value === 'string') {
        if (!this.isLarge(value)) return value;
        longTexts.push(value);
        return gap;
      }
      if (!isPlainRecord(value)) return value;
      return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, leaveGaps(part)]));
    };
    const args = message.args.map(leaveGaps);
    return { frame: longTexts.length ? { ...message, args } : message, longTexts };
  }
}

const isPlainRecord = (value: unknown): value is object =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;

/** Stands for a text that has been taken out; no other text holds it. */
const gap = `gap-${Math.random()}-${Math.random()}`;

function* piecesOf(text: string, longTexts: string[]): Pieces {
  const [start = '', ...rest] = longTexts.length ? text.split(gap) : [text];
  yield* slicesOf(`{"message":${start}`);
  for (const [at, between] of rest.entries()) {
    for (const slice of slicesOf(longTexts[at]!)) yield JSON.stringify(slice).slice(1, -1);
    yield* slicesOf(between);
  }
  return '}';
}

function* slicesOf(text: string): Generator<string> {
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + pieceLength;
    // Letters that take two places must not be torn apart.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end--;
    yield text.slice(start, end);
  }
}
