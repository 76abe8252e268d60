import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';

/** Tells whether somebody has written a file since. */
export interface FileVersion {
  size: number;
  mtimeMs: number;
  ctimeMs: number;
  ino: number;
}

export const fileVersionOf = ({ size, mtimeMs, ctimeMs, ino }: Stats): FileVersion => ({
  size,
  mtimeMs,
  ctimeMs,
  ino,
});

export const sameFileVersion = (
  a: FileVersion | null | undefined,
  b: FileVersion | null | undefined,
): boolean =>
  Boolean(a && b) &&
  a!.size === b!.size &&
  a!.mtimeMs === b!.mtimeMs &&
  a!.ctimeMs === b!.ctimeMs &&
  a!.ino === b!.ino;

/** The same file or folder, and nobody has changed it since. */
export const isSameFileIdentity = (a: Stats, b: Stats): boolean =>
  a.dev === b.dev && a.birthtimeMs === b.birthtimeMs && sameFileVersion(a, b);

export const isFileVersion = (value: unknown): value is FileVersion => {
  const { size, mtimeMs, ctimeMs, ino } = Object(value);
  return [size, mtimeMs, ctimeMs, ino].every(Number.isFinite);
};

/** Follows links. Null: nothing is there. Undefined: it can't be told now, look again later. */
export async function probeFileStat(file: string): Promise<Stats | null | undefined> {
  try {
    return await stat(file);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    return code === 'ENOENT' || code === 'ENOTDIR' ? null : undefined;
  }
}
