import { expect, test } from 'vitest';
import { DiagRuns } from './DiagRuns';

test('there is one run at a time, whoever joins hears all of it, and the next account nothing', async () => {
  const runs = new DiagRuns();
  const upload = { kind: 'upload', includeFolder: true } as const;
  const ends: (() => void)[] = [];
  let heard: string[] = [];
  const start = (report: string) =>
    runs.start(upload, async tell => {
      tell(() => heard.push(`${report} begins`));
      tell(() => heard.push('5 KB/s'), true);
      await new Promise<void>(resolve => ends.push(resolve));
      tell(() => heard.push(`${report} ends`));
      return report;
    });
  const first = start('first');
  await expect.poll(() => heard).toEqual(['first begins', '5 KB/s']);
  expect(runs.running).toEqual(upload);
  const same = start('same');
  expect(heard).toEqual(['first begins', '5 KB/s', 'first begins']);
  const download = { kind: 'download', includeFolder: false } as const;
  await expect(runs.start(download, async () => '')).rejects.toThrow('另一项诊断正在进行');

  runs.endAccount();
  expect(runs.running).toBeUndefined();
  heard = [];
  const next = start('next');
  await Promise.resolve();
  expect(ends).toHaveLength(1);
  // Whoever stops it now has to wait until there is something to stop.
  const begun = runs.begun().then(() => ends.length);
  ends[0]!();
  expect(await begun).toBe(2);
  expect(await Promise.all([first, same])).toEqual(['first', 'first']);
  await expect.poll(() => heard).toEqual(['next begins', '5 KB/s']);
  ends[1]!();
  expect(await next).toBe('next');
  expect(runs.running).toBeUndefined();
});
