import type { Torrent } from '../store/OfflineTable';

/** A stretch of one file. */
export interface Part {
  file: number;
  from: number;
  to: number;
}

/** The numbers of all pieces that hold something of the files, in ascending order. */
export function piecesWith({ files, pieceLength }: Torrent, wanted: number[]): number[] {
  const pieces = new Set<number>();
  for (const { offset, size } of wanted.map(file => files[file]!)) {
    const end = Math.ceil((offset + size) / pieceLength);
    if (size) for (let piece = Math.floor(offset / pieceLength); piece < end; piece++) pieces.add(piece);
  }
  return [...pieces].sort((a, b) => a - b);
}

/** What a piece is made of: its end may be the beginning of the next files. */
export function partsOf({ files, pieceLength }: Torrent, piece: number): Part[] {
  const start = piece * pieceLength;
  return files.flatMap(({ offset, size }, file) => {
    const from = Math.max(0, start - offset);
    const to = Math.min(size, start + pieceLength - offset);
    return from < to ? [{ file, from, to }] : [];
  });
}
