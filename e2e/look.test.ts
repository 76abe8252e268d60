import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';

const stylesOf = (room: string) =>
  readdirSync(room, { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.css'))
    .map(file => readFileSync(path.join(room, file), 'utf8'));

test('every value of the look that a style names is there', () => {
  const styles = ['cloud', 'renderer', 'resources', 'shell'].flatMap(stylesOf).join('\n');
  const given = new Set(Array.from(styles.matchAll(/(--vd-[\w-]+):/g), ([, name]) => name));
  const named = Array.from(styles.matchAll(/var\((--vd-[\w-]+)/g), ([, name]) => name);
  expect(named.filter(name => !given.has(name))).toEqual([]);
});
