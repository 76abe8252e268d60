import { expect, test } from 'vitest';

const styles = import.meta.glob<string>('../{cloud,renderer,resources,shell}/**/*.css', {
  query: '?raw',
  import: 'default',
  eager: true,
});

test('every value of the look that a style names is there', () => {
  const text = Object.values(styles).join('\n');
  const given = new Set(Array.from(text.matchAll(/(--vd-[\w-]+):/g), ([, name]) => name));
  const named = Array.from(text.matchAll(/var\((--vd-[\w-]+)/g), ([, name]) => name);
  expect(named).toContain('--vd-accent');
  expect(named.filter(name => !given.has(name))).toEqual([]);
});
