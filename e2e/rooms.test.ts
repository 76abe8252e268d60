import path from 'node:path';
import { expect, test } from 'vitest';

const sources = import.meta.glob<string>(['../{main,renderer}/*/**/*.{ts,tsx}', '!**/*.test.*'], {
  query: '?raw',
  import: 'default',
  eager: true,
});

const roomOf = (file: string) => file.split('/').slice(1, 3).join('/');

test('no room needs another that needs it back', () => {
  const needs = new Map<string, Set<string>>();
  for (const [file, text] of Object.entries(sources)) {
    const room = roomOf(file);
    const others = needs.get(room) ?? new Set();
    needs.set(room, others);
    for (const [, target = ''] of text.matchAll(/from '(\.[^']+)'/g)) {
      const other = roomOf(path.posix.join(path.posix.dirname(file), target));
      if (other !== room) others.add(other);
    }
  }
  // What needs nobody who is left can go; a circle stays.
  for (let before = 0; before !== needs.size; ) {
    before = needs.size;
    for (const [room, others] of needs) if (![...others].some(other => needs.has(other))) needs.delete(room);
  }
  expect([...needs.keys()]).toEqual([]);
});
