import path from 'node:path';
import { expect, test } from 'vitest';

const sources = import.meta.glob<string>(
  [
    '/{bridge,cloud,common,e2e,engine,main,packaging,renderer,scripts,shell}/**/*.{ts,tsx}',
    // It would wait for itself.
    '!/e2e/rooms.test.ts',
    '!/{bridge,cloud,common,engine,main,renderer,shell}/**/*.test.*',
  ],
  { query: '?raw', import: 'default', eager: true },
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
