import type { Torrent } from '../store/OfflineTable';

/** A stretch of one file. */
export interface Part {
  file: number;
  from: number;
  to: number;
}

/** The parts of files that make up each piece: one may hold the end of a file and the beginnings of the next. */
export function piecesOf({ files, pieceLength, pieces }: Torrent): Part[][] {
  const partsOf = pieces.map((): Part[] => []);
  for (const [file, { offset, size }] of files.entries()) {
    for (let from = 0; from < size; ) {
      const piece = Math.floor((offset + from) / pieceLength);
      const to = Math.min(size, (piece + 1) * pieceLength - offset);
      partsOf[piece]!.push({ file, from, to });
      from = to;
    }
  }
  return partsOf;
}
