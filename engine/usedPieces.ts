export const pieceSize = 256 * 1024;

const most = 32;
const pieces: Uint8Array[] = [];

/** Full pieces are filled again: made anew each time, they take more memory than a fast download gives back. */
export function keepPiece(piece: Uint8Array): void {
  // Another part of a divided piece may still wait for the disk.
  const isWhole = piece.length === pieceSize && piece.buffer.byteLength === pieceSize;
  if (isWhole && pieces.length < most) pieces.push(piece);
}

export const takePiece = (): Uint8Array | undefined => pieces.pop();
