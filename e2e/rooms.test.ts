import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const root = fileURLToPath(new URL('..', import.meta.url));
const tested = ['bridge', 'cloud', 'common', 'engine', 'main', 'renderer', 'shell'];

const sources = Object.fromEntries(
  [...tested, 'e2e', 'packaging', 'scripts'].flatMap(folder =>
    readdirSync(path.join(root, folder), { recursive: true, encoding: 'utf8' })
      .filter(file => /\.tsx?$/.test(file) && !(tested.includes(folder) && file.includes('.test.')))
      .map(file => [`/${folder}/${file}`, readFileSync(path.join(root, folder, file), 'utf8')]),
  ),
);

/** Imports don't say what kind of file they mean. */
const fileOf = (target: string): string =>
  ['.ts', '.tsx', '/index.ts'].map(ending => target + ending).find(file => file in sources) ?? target;

/** What runs, and not only types, comes from these files. */
function* neededBy(file: string): Iterable<string> {
  for (const [, target = ''] of sources[file]!.matchAll(/^(?:import|export) (?!type)[^;]*?'(\.[^']+)';/gms))
    yield fileOf(path.posix.join(path.posix.dirname(file), target));
}

for (const depth of [1, 2, 3, 4]) {
  test(`no room needs another that needs it back, ${depth} folders deep`, () => {
    const roomOf = (file: string) =>
      file
        .split('/')
        .slice(1, depth + 1)
        .join('/');
    const needs = new Map<string, Set<string>>();
    for (const file of Object.keys(sources)) {
      const room = roomOf(file);
      const others = needs.get(room) ?? new Set();
      needs.set(room, others);
      for (const target of neededBy(file)) if (roomOf(target) !== room) others.add(roomOf(target));
    }
    // What needs nobody who is left can go; a circle stays, with whoever needs it.
    for (let before = 0; before !== needs.size; ) {
      before = needs.size;
      for (const [room, others] of needs)
        if (![...others].some(other => needs.has(other))) needs.delete(room);
    }
    expect([...needs.keys()]).toEqual([]);
  });
}
