import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Shell } from '../../shell/types';
import { LogExporter } from '../logExport/LogExporter';
import { LogFiles } from '../logExport/LogFiles';
import { LogSink } from './LogSink';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'harbel-logs-test-'));
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.stubEnv('TZ', 'Europe/Berlin');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const write = (...names: string[]) => {
  for (const name of names) writeFileSync(path.join(folder, name), name);
};

test('days are counted by the calendar, also when the clocks change', async () => {
  // The day of 30 March 2025 had 23 hours.
  vi.setSystemTime(new Date('2025-03-31T00:30:00+02:00'));
  write('harbel-main-2025-03-31.log', 'harbel-main-2025-03-30.log', 'harbel-renderer-2025-03-29.log');
  const names = async (days: number | 'all') =>
    (await new LogFiles(folder).selectLogFiles(days)).map(file => file.name).sort();
  expect(await names(1)).toEqual(['harbel-main-2025-03-31.log']);
  expect(await names(2)).toEqual(['harbel-main-2025-03-30.log', 'harbel-main-2025-03-31.log']);
  expect(await names('all')).toHaveLength(3);
});

test('log files go after 30 days, also while the client runs; other files never', async () => {
  const sink = new LogSink();
  const names = () => readdirSync(folder).sort();
  vi.setSystemTime(new Date('2025-04-09T12:00:00+02:00'));
  write('harbel-main-2025-03-11.log', 'harbel-main-2025-03-10.log', 'notes-2025-03-10.log');
  sink.setFolder(folder, () => void new LogFiles(folder).cleanupOldLogs());
  sink.appendLogLine('main', 'INFO', 'first', 'day');
  await sink.flush();
  expect(names()).toHaveLength(4);
  vi.setSystemTime(new Date('2025-04-10T12:00:00+02:00'));
  sink.appendLogLine('main', 'INFO', 'next', 'day');
  await expect.poll(names).not.toContain('harbel-main-2025-03-10.log');
  await sink.flush();
  expect(names()).toEqual([
    'harbel-main-2025-03-11.log',
    'harbel-main-2025-04-09.log',
    'harbel-main-2025-04-10.log',
    'notes-2025-03-10.log',
  ]);
});

test('after midnight both streams go to the files of the new day, no line gets lost, and no text makes a second one', async () => {
  const sink = new LogSink();
  vi.setSystemTime(new Date('2025-04-10T23:59:59+02:00'));
  sink.appendLogLine('main', 'INFO', 'early', 'before the folder is known');
  sink.setFolder(folder);
  sink.appendLogLine(
    'renderer',
    'info',
    'page',
    'forged\n   2025-04-10T00:00:00.000Z ERROR [main] \u001b[31mred',
  );
  vi.setSystemTime(new Date('2025-04-11T00:00:01+02:00'));
  sink.appendLogLine('main', 'INFO', 'late', 'next day');
  await sink.flush();
  sink.appendLogLine('main', 'INFO', 'last', 'just before the process ends');
  sink.end();
  const read = (name: string) => readFileSync(path.join(folder, name), 'utf8');
  expect(read('harbel-main-2025-04-10.log')).toBe(
    '2025-04-10T21:59:59.000Z INFO [early] before the folder is known\n',
  );
  expect(read('harbel-renderer-2025-04-10.log')).toBe(
    '2025-04-10T21:59:59.000Z info [page] forged | 2025-04-10T00:00:00.000Z ERROR [main] red\n',
  );
  expect(read('harbel-main-2025-04-11.log')).toMatch(/next day\n.*just before the process ends\n$/);
});

for (const { when, chosen, answer } of [
  { when: 'saved', chosen: 'chosen.zip', answer: { ok: true, savedPath: 'chosen.zip' } },
  { when: 'cancelled', chosen: null, answer: { ok: false, canceled: true } },
  { when: 'impossible', chosen: 'no/such/folder.zip', answer: { ok: false, error: expect.any(String) } },
])
  test(`an export that is ${when} leaves no archive behind`, async () => {
    write(`harbel-main-${new Date().toISOString().slice(0, 10)}.log`);
    const temp = mkdtempSync(path.join(folder, 'temp-'));
    const inTemp = (name: string) => path.join(folder, name);
    const shell = {
      app: { folder: () => temp, version: '1.0.0', componentVersions: () => [] },
      dialogs: { save: async () => chosen && inTemp(chosen) },
      desktop: { showItemInFolder: () => {} },
    } as unknown as Shell;
    const result = await new LogExporter(shell, new LogFiles(folder)).exportLogs('all');
    expect(result).toEqual(
      'savedPath' in answer ? { ...answer, savedPath: inTemp(answer.savedPath as string) } : answer,
    );
    expect(readdirSync(temp)).toEqual([]);
    if (!result.ok) return;
    // Each name stands at its content and in the list at the end.
    const archive = readFileSync(result.savedPath, 'latin1');
    expect(archive).toMatch(/(harbel-main-.*version\.txt.*){2}/s);
  });
