import { expect, test } from 'vitest';
import { DiagRuns } from './DiagRuns';

test('there is one run at a time, and none is shared with the next account', async () => {
  const runs = new DiagRuns();
  const ends: (() => void)[] = [];
  const start = (report: string) =>
    runs.start('upload', () => new Promise<string>(resolve => ends.push(() => resolve(report))));
  const [first, same] = [start('first'), start('same')];
  await expect(runs.start('download', async () => '')).rejects.toThrow('另一项诊断正在进行');
  runs.endAccount();
  expect(runs.kind).toBeUndefined();
  const next = start('next');
  await Promise.resolve();
  expect(ends).toHaveLength(1);
  ends[0]!();
  expect(await Promise.all([first, same])).toEqual(['first', 'first']);
  await expect.poll(() => ends).toHaveLength(2);
  ends[1]!();
  expect(await next).toBe('next');
  expect(runs.kind).toBeUndefined();
});
