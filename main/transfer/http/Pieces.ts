import { pieceSize, takePiece } from '../../../engine/usedPieces';

/** So long bytes may wait for more to come. */
const patienceMs = 100;

/** Gathers what comes in small parts, since each piece costs the other thread a turn. */
export class Pieces {
  private piece: Uint8Array | undefined;
  private filled = 0;
  private size = pieceSize;
  private timer: NodeJS.Timeout | undefined;

  /** The buffer of a piece belongs to whoever gets it. */
  constructor(private readonly handOn: (piece: Uint8Array) => void) {}

  /** So many bytes will come; 0 while unknown. */
  expect(bytes: number): void {
    if (bytes) this.size = Math.min(bytes, pieceSize);
  }

  add(bytes: Uint8Array): void {
    for (let from = 0; from < bytes.length; ) {
      this.piece ??= (this.size === pieceSize && takePiece()) || Buffer.allocUnsafeSlow(this.size);
      const part = bytes.subarray(from, from + this.size - this.filled);
      this.piece.set(part, this.filled);
      this.filled += part.length;
      from += part.length;
      if (this.filled === this.size) this.flush();
    }
    if (this.filled) this.timer ??= setTimeout(() => this.flush(), patienceMs);
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (!this.piece || !this.filled) return;
    const isFull = this.filled === this.size;
    const piece = isFull ? this.piece : new Uint8Array(this.piece.subarray(0, this.filled));
    if (isFull) this.piece = undefined;
    this.filled = 0;
    this.handOn(piece);
  }

  drop(): void {
    clearTimeout(this.timer);
    this.filled = 0;
  }
}
