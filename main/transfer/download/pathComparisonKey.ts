import { type BigIntStats, lstatSync } from 'node:fs';
import path from 'node:path';

/** Two paths with one key are the same file. Wants an absolute path. */
export function pathComparisonKey(file: string, platform = process.platform): string {
  if (platform === 'win32') return file.normalize('NFC').toLowerCase();
  if (platform !== 'darwin') return file;
  const composed = file.normalize('NFC');
  return isCaseSensitiveVolume(file) ? composed : composed.toLowerCase();
}

export const samePath = (a: string, b: string) => pathComparisonKey(a) === pathComparisonKey(b);

type Entry = Pick<BigIntStats, 'dev' | 'ino'>;

/** Answers stay: a volume keeps its rules until it is formatted. */
const volumeCaseCache = new Map<bigint, boolean>();

const deepest = 256;

/** Looks for an entry of the volume under its name in the other case. The look-up is an argument for tests. */
export function isCaseSensitiveVolume(
  file: string,
  look: (file: string) => Entry | undefined = entry =>
    lstatSync(entry, { bigint: true, throwIfNoEntry: false }),
  cache = volumeCaseCache,
): boolean {
  let device: bigint | undefined;
  let place = path.posix.resolve(file);
  for (let level = 0; level < deepest; level++, place = path.posix.dirname(place)) {
    const isRoot = place === '/';
    const found = look(place);
    if (found) {
      device ??= found.dev;
      const known = cache.get(device);
      if (known !== undefined) return known;
      if (found.dev !== device) return false;
      const probePath = isRoot ? '/System' : place;
      const probe = isRoot ? look(probePath) : found;
      if (probe?.dev !== device) return false;
      const flipped = flipFirstLetterCase(path.posix.basename(probePath));
      if (flipped) {
        const twin = look(path.posix.join(path.posix.dirname(probePath), flipped));
        const isSensitive = !(twin?.dev === probe.dev && twin.ino === probe.ino);
        cache.set(device, isSensitive);
        return isSensitive;
      }
    }
    if (isRoot) return false;
  }
  return false;
}

/** None for a name without letters. */
export function flipFirstLetterCase(name: string): string | undefined {
  for (let at = 0; at < name.length; at++) {
    const unit = name[at]!;
    const lower = unit.toLowerCase();
    const upper = unit.toUpperCase();
    if (lower !== upper) return name.slice(0, at) + (unit === lower ? upper : lower) + name.slice(at + 1);
  }
  return undefined;
}
