import type { AlbumGroup } from '../records';

/**
 * How many photos each album holds, as in "5:7,12:30"; of a single album its count alone. Where one photo has gone from
 * an album and another one has come to the next, their sum would say that nothing has changed.
 */
export const countsOf = (groups: readonly AlbumGroup[]): string =>
  groups
    .toSorted((a, b) => a.groupId - b.groupId)
    .map(({ groupId, totalCount }) => `${groupId}:${totalCount}`)
    .join(',');

export const sumOf = (counts: string): number =>
  [...byAlbum(counts).values()].reduce((sum, count) => sum + count, 0);

/** How many photos more there are now. Nothing when some albums have grown and others shrunk: then that tells little. */
export function growthBetween(before: string, now: string): number | undefined {
  const [old, fresh] = [byAlbum(before), byAlbum(now)];
  const albums = [...new Set([...old.keys(), ...fresh.keys()])];
  const changes = albums.map(album => (fresh.get(album) ?? 0) - (old.get(album) ?? 0));
  const isMixed = Math.max(...changes) > 0 && Math.min(...changes) < 0;
  return isMixed ? undefined : sumOf(now) - sumOf(before);
}

const byAlbum = (counts: string) =>
  new Map(
    counts.split(',').map(text => {
      const [count, album] = text.split(':').reverse();
      return [album, Number(count)];
    }),
  );
