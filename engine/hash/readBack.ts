import { hash } from 'node:crypto';
import { type BigIntStats, closeSync, constants, fstatSync, lstatSync, openSync, readSync } from 'node:fs';
import type { FileContent } from './messages';

const fields = ['dev', 'ino', 'size', 'mtimeNs', 'ctimeNs'] as const;
/** Neither follows a link nor waits for the other end of a pipe. */
export const onlyOrdinaryFile = (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

/**
 * Reads a file that fits into `buffer` in one go. Answers nothing for what doesn't, for what is no ordinary file, and
 * for what somebody touches meanwhile.
 */
export function readBack(file: string, buffer: Uint8Array): FileContent | undefined {
  const found = lstatSync(file, { bigint: true });
  if (!found.isFile() || found.size >= buffer.length) return undefined;
  const descriptor = openSync(file, constants.O_RDONLY | onlyOrdinaryFile);
  try {
    const isSame = (now: BigIntStats) => fields.every(field => now[field] === found[field]);
    const length = readSync(descriptor, buffer, 0, buffer.length, 0);
    if (BigInt(length) !== found.size || !isSame(fstatSync(descriptor, { bigint: true }))) return undefined;
    if (!isSame(lstatSync(file, { bigint: true }))) return undefined;
    const { dev, ino, size, mtimeNs, ctimeNs, birthtimeNs } = found;
    const sha1 = hash('sha1', buffer.subarray(0, length));
    return { version: { dev, ino, size, mtimeNs, ctimeNs, birthtimeNs }, sha1 };
  } finally {
    closeSync(descriptor);
  }
}
