import { gzipSync } from 'node:zlib';
import { type HostMessage, packedMark, pageRuntime } from '../messages';
import type { PageDocument } from './page';

/** Shorter texts are passed on sooner than packed. */
const packedFrom = 4096;
/** In bytes. The page stands still while the browser hands one over. */
const pieceLength = 128 * 1024;

/**
 * Brings a document what the host tells it, in its order. What is told in one turn goes together: each delivery takes
 * the browser far longer than a message in it.
 */
export class Deliveries {
  private waiting: string[] = [];
  private last: Promise<unknown> = Promise.resolve();

  constructor(private readonly document: PageDocument) {}

  add(message: HostMessage): void {
    const text = JSON.stringify(message);
    if (!this.waiting.length) setImmediate(() => this.deliver());
    this.waiting.push(text);
  }

  /** When the document has heard all that it was told so far, or is gone. */
  async heard(): Promise<void> {
    this.deliver();
    await this.last;
  }

  private deliver(): void {
    while (this.waiting.length) this.pass(this.takeNext());
  }

  /** As many as need no packing, or a large one. */
  private takeNext(): string {
    let length = 0;
    const end = this.waiting.findIndex((text, at) => (length += text.length + 1) > packedFrom && at > 0);
    return this.waiting.splice(0, end < 0 ? this.waiting.length : end).join('\n');
  }

  private pass(text: string): void {
    const { session, context } = this.document;
    const pieces = piecesOf(text);
    for (const [place, piece] of pieces.entries()) {
      const told = session.send('Runtime.callFunctionOn', {
        functionDeclaration: `(piece, isLast) => globalThis.${pageRuntime}?.receive(piece, isLast)`,
        arguments: [{ value: piece }, { value: place === pieces.length - 1 }],
        uniqueContextId: context,
        awaitPromise: true,
      });
      this.last = told.catch(() => {}); // the document is gone, and its listeners with it
    }
  }
}

function piecesOf(text: string): string[] {
  if (text.length < packedFrom) return [text];
  const packed = gzipSync(text, { level: 1 });
  return Array.from({ length: Math.ceil(packed.length / pieceLength) }, (_, place) => {
    const start = place * pieceLength;
    return packedMark + packed.subarray(start, start + pieceLength).toString('base64');
  });
}
