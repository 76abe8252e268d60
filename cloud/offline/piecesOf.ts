import type { Torrent } from '../store/OfflineTable';

/** A stretch of one file. */
export interface Part {
  file: number;
  from: number;
  to: number;
}

/** What each piece is made of: the end of one file may share it with the beginnings of the next ones. */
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
