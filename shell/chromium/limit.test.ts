import { access } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { within } from './limit';

test('an answer that came while the process stood still is not late', async () => {
  const answer = within(access('/'), 200, 'The disk');
  for (const end = performance.now() + 400; performance.now() < end; );
  await answer;
  await expect(within(new Promise(() => {}), 50, 'Nobody')).rejects.toThrow('no answer after 50 ms');
});
