import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { NativeOpenStatus, NativeOpenTarget } from '../../common/nativeOpen';
import { Signal } from '../../shell/signal';
import type { ShellPage } from '../../shell/types';
import { FileServer, TestClient } from '../transfer/download/testDownloads';
import { TransferMembership } from '../transfer/TransferMembership';
import { NoProgram } from './programs/OpenHelper';
import { SafeBoxCopies } from './SafeBoxCopies';

let server: FileServer;
let userData: string;
let client: TestClient;
beforeAll(async () => {
  server = await new FileServer().start();
});
afterAll(() => server.stop());
beforeEach(() => {
  server.letThrough(Number.POSITIVE_INFINITY);
  userData = mkdtempSync(path.join(tmpdir(), 'harbel-safe-open-'));
  client = new TestClient(userData);
});
afterEach(async () => {
  await client.quit();
  rmSync(userData, { recursive: true, force: true });
});

/** The host's copies, with an application that only writes down what it gets. */
function start({ hasProgram = true } = {}) {
  const folder = path.join(userData, 'safeOpen');
  const opened: string[] = [];
  const told: string[] = [];
  const page = { navigated: new Signal<[string]>(), closed: new Signal() } as unknown as ShellPage;
  const copies = new SafeBoxCopies({
    folder,
    registry: {
      push: (_page: ShellPage, _channel: unknown, { status }: NativeOpenStatus) => void told.push(status),
    } as never,
    engines: { getDownloadService: () => client.service },
    membership: new TransferMembership(),
    openHelper: {
      async doOpenWait(file) {
        if (!hasProgram) throw new NoProgram();
        opened.push(file);
        return { appName: 'system' };
      },
    },
  });
  const left = () => (existsSync(folder) ? readdirSync(folder, { recursive: true }) : []);
  return { copies, page, opened, left, states: () => [...new Set(told)] };
}

let versions = 0;
const boxFile = (): NativeOpenTarget => ({
  fileId: 'f',
  fileName: '日记.txt',
  pdirKey: 'p',
  ppdirKey: '',
  source: 'safe-box',
  ...server.add(`f${versions++}`, 1000),
});

test('a file is opened once as a copy that nobody can change or save beside, and the next time as the same one', async () => {
  const { copies, page, opened, left, states } = start();
  const target = boxFile();
  await Promise.all([copies.open(page, target), copies.open(page, target)]);
  expect(opened).toHaveLength(1);
  expect(path.basename(opened[0]!)).toBe('日记.txt');
  expect(readFileSync(opened[0]!)).toHaveLength(1000);
  expect(statSync(opened[0]!).mode & 0o777).toBe(0o400);
  expect(statSync(path.dirname(opened[0]!)).mode & 0o777).toBe(0o500);
  expect(states()).toEqual(['downloading', 'opening', 'watching']);
  await copies.open(page, target);
  await copies.open(page, boxFile());
  expect(opened[1]).toBe(opened[0]);
  expect(opened[2]).not.toBe(opened[0]);
  copies.removeAll();
  await expect.poll(left).toEqual([]);
});

const ends: { end: string; by(host: ReturnType<typeof start>): unknown }[] = [
  { end: 'the lock', by: ({ copies }) => copies.remove('f') },
  { end: 'the end of the account or of the client', by: ({ copies }) => copies.removeAll() },
  { end: 'a new page', by: ({ page }) => (page.navigated as Signal<[string]>).emit('') },
  { end: 'the end of the page', by: ({ page }) => (page.closed as Signal).emit() },
];

test.for(ends)('after $end no copy is left', async ({ by }) => {
  const host = start();
  await host.copies.open(host.page, boxFile());
  by(host);
  await expect.poll(host.left).toEqual([]);
});

test.for(ends)('after $end nothing comes of a download that was under way', async ({ by }) => {
  const host = start();
  server.letThrough(100);
  const opening = host.copies.open(host.page, boxFile());
  await expect.poll(host.left).not.toEqual([]);
  by(host);
  await opening;
  await expect.poll(host.left).toEqual([]);
  expect([host.opened, host.states().at(-1)]).toEqual([[], 'cancelled']);
});

test('nothing is left of a file that no program takes', async () => {
  const { copies, page, left } = start({ hasProgram: false });
  await expect(copies.open(page, boxFile())).rejects.toThrow(NoProgram);
  await expect.poll(left).toEqual([]);
});

test('a start removes what the last run has left', () => {
  const { copies, left } = start();
  mkdirSync(path.join(userData, 'safeOpen', 'a'), { recursive: true });
  writeFileSync(path.join(userData, 'safeOpen', 'a', 'b'), '', { mode: 0o400 });
  copies.removeAll();
  expect(left()).toEqual([]);
});

test('a folder that can’t be read keeps nobody from starting', () => {
  const { copies } = start();
  writeFileSync(path.join(userData, 'safeOpen'), 'no folder');
  copies.removeAll();
});
