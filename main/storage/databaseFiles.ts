import { renameSync, rmSync, statSync } from 'node:fs';

/** The log and the index go wherever the file goes: without them it would lack the latest writes. */
const endings = ['', '-wal', '-shm'];

/** The pages of the file contradict each other, or it never was a database. */
export const isDamage = (failure: unknown): boolean => /^SQLITE_(CORRUPT|NOTADB)/.test(codeOf(failure));

/**
 * Held by another program, not ours to open, no room left: that passes, and then the file must still be in its place.
 * A folder in the file's place stays one.
 */
export function willPass(failure: unknown, path: string): boolean {
  const passes = /^SQLITE_(BUSY|LOCKED|PROTOCOL|PERM|READONLY|CANTOPEN|FULL|IOERR|NOMEM)/;
  return passes.test(codeOf(failure)) && !statSync(path, { throwIfNoEntry: false })?.isDirectory();
}

/** Moves a SQLite file that is of no use out of the way, and nothing of it stays. */
export function setAsideDatabase(path: string): void {
  const aside = `${path}.corrupt-${Date.now()}`;
  for (const ending of endings) {
    if (statSync(path + ending, { throwIfNoEntry: false })) renameSync(path + ending, aside + ending);
  }
}

export function deleteDatabase(path: string): void {
  for (const ending of endings) rmSync(path + ending, { recursive: true, force: true });
}

/** A whole database takes the place of a closed one. Of the two there is always one, whenever the machine stops. */
export function putInPlace(whole: string, path: string): void {
  // Their pages would go into the new file.
  for (const ending of ['-wal', '-shm']) rmSync(path + ending, { recursive: true, force: true });
  if (statSync(path, { throwIfNoEntry: false })?.isDirectory()) rmSync(path, { recursive: true });
  renameSync(whole, path);
}

function codeOf(failure: unknown): string {
  const { code, cause } = Object(failure) as { code?: unknown; cause?: unknown };
  return code === undefined && cause ? codeOf(cause) : String(code);
}
