import { randomUUID } from 'node:crypto';
import {
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';

/** Where a file is written until it is whole. Whoever is killed meanwhile leaves it behind. */
export const draftOf = (target: string): string => `${target}.${randomUUID()}.tmp`;
export const isDraft = (name: string): boolean => /\.[\da-f-]{36}\.tmp(-wal|-shm)?$/.test(name);

/**
 * Writes a small file that only its owner may read, unless it has another mode. The power can go at any byte: what
 * remains is the old file or the new one, never half of each.
 */
export function writeFileWhole(target: string, content: string | Uint8Array, mode = 0o600): void {
  mkdirSync(path.dirname(target), { recursive: true, mode: 0o700 });
  const draft = draftOf(target);
  try {
    const file = openSync(draft, 'wx', mode);
    try {
      writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    if (statSync(target, { throwIfNoEntry: false })?.isDirectory()) {
      renameSync(target, `${target}.corrupt-${Date.now()}`);
    }
    renameSync(draft, target);
  } catch (error) {
    rmSync(draft, { force: true });
    throw error;
  }
}
