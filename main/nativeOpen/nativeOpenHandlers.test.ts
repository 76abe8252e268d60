import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { channels } from '../../bridge/channels';
import { makeConfig } from '../../common/config';
import type { NativeOpenTarget } from '../../common/nativeOpen';
import { HashThreads } from '../../engine';
import type { Shell, ShellPage } from '../../shell/types';
import { BridgeRegistry } from '../bridge/registry';
import type { AppStorage } from '../storage/AppStorage';
import { TransferMembership } from '../transfer/TransferMembership';
import type { TransferRecoveryCoordinator } from '../transfer/TransferRecoveryCoordinator';
import { PageAddresses } from '../windows/PageAddresses';
import { EditStorage } from './EditStorage';
import { registerEditCopyHandlers } from './editCopyHandlers';
import { NativeEdit } from './NativeEdit';
import { registerNativeOpenHandlers } from './nativeOpenHandlers';
import type { SafeBoxCopies } from './SafeBoxCopies';
import { saveRecord } from './saveRecord';

const { nativeOpen } = channels;
const threads = new HashThreads();
afterAll(() => threads.end());

const addresses = new PageAddresses('/a b/renderer', undefined);
const target = { fileId: 'f', fileName: 'a.txt', pdirKey: 'p', ppdirKey: '' };
const request = { ...target, source: 'drive', fileSha1: '', fileSize: 1, downloadUrl: '' };

let userData: string;
let registry: BridgeRegistry;
let storage: EditStorage;
let uid: string;
let safeBoxFiles: string[];
let pages: { destroyed: boolean; url: string; heard: string[] }[];

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'] });
  userData = mkdtempSync(path.join(tmpdir(), 'harbel-handlers-'));
  registry = new BridgeRegistry();
  storage = new EditStorage(userData, threads);
  uid = '7';
  pages = [];
  const shell = { app: { pages: () => pages } } as unknown as Shell;
  const recovery = { isBusinessOwner: () => true } as unknown as TransferRecoveryCoordinator;
  const nativeEdit = new NativeEdit({
    config: makeConfig(0),
    storage,
    shell,
    registry,
    pages: addresses,
    credentials: { loadCredential: () => ({ uid, savedAt: 1 }) },
    engines: {
      getDownloadService() {
        throw new Error('closing');
      },
    },
    membership: new TransferMembership(),
    recovery,
    language: () => 'zh-CN',
  });
  const needs = { registry, nativeEdit, shell, recovery, editStorage: storage };
  const lists = JSON.stringify({ uploads: [] });
  const database = { readTransferFamily: (key: string) => new Map([[key, lists]]) };
  safeBoxFiles = [];
  const safeBoxCopies = {
    open: async (_page: ShellPage, { fileId }: NativeOpenTarget) => void safeBoxFiles.push(fileId),
    remove: (fileId: string) => safeBoxFiles.splice(safeBoxFiles.indexOf(fileId), 1).length > 0,
  } as unknown as SafeBoxCopies;
  registerNativeOpenHandlers({ ...needs, safeBoxCopies, appStorage: { database } as unknown as AppStorage });
  registerEditCopyHandlers(needs);
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(userData, { recursive: true, force: true });
});

function openPage(url = addresses.mainTab) {
  const heard: string[] = [];
  const page = { destroyed: false, url, heard, push: (channel: string) => heard.push(channel) };
  pages.push(page);
  const ask = (channel: string, ...args: unknown[]) =>
    registry.request(page as unknown as ShellPage, channel, args).catch((error: Error) => error.message);
  return { ...page, heard, ask, close: () => Object.assign(page, { destroyed: true }) };
}

/** An edit that waits for its upload. */
async function freezeEdit(): Promise<string> {
  const { sessions, backups } = storage.of(uid);
  const uuid = randomUUID();
  const localPath = path.join(sessions.rootDir, uuid, 'a.txt');
  mkdirSync(path.dirname(localPath), { recursive: true });
  writeFileSync(localPath, 'edit');
  saveRecord(sessions, { ...target, uuid, localPath });
  return (await backups.freeze(uuid, target)).change.backupPath;
}

test.each([
  'file:///a%20b/renderer/settings.html',
  'file:///a%20b/renderer/index.html/../../index.html',
  'https://www.harbel.localhost/a%20b/renderer/index.html',
])('a page at %s gets nothing', async url => {
  const backup = await freezeEdit();
  const { ask } = openPage(url);
  expect(await ask(nativeOpen.open, request)).toBe('No authenticated caller for native edit');
  expect(await ask(nativeOpen.listPendingBackups)).toEqual([]);
  expect(await ask(nativeOpen.canUploadCopy, path.basename(path.dirname(backup)))).toBe(false);
  await ask(nativeOpen.cleanupBackup, backup);
  expect(existsSync(backup)).toBe(true);
});

test.each([
  { fileName: '..' },
  { fileName: 'a/b' },
  { fileId: ' ' },
  { pdirKey: '\0' },
  { source: 'elsewhere' },
])('a file with %o is not opened', async fields => {
  expect(await openPage().ask(nativeOpen.open, { ...request, ...fields })).toBe('Invalid native edit target');
});

test('a file of the safe box is opened without a record of it, and given up when the page says so', async () => {
  const { ask } = openPage();
  await ask(nativeOpen.open, { ...request, source: 'safe-box' });
  expect(safeBoxFiles).toEqual(['f']);
  expect(await ask(nativeOpen.listPendingBackups)).toEqual([]);
  await openPage('https://www.harbel.localhost/').ask(nativeOpen.cancel, 'f');
  expect(safeBoxFiles).toEqual(['f']);
  await ask(nativeOpen.cancel, 'f');
  expect(safeBoxFiles).toEqual([]);
});

test('one page works on a file, and another one only after it', async () => {
  const backup = await freezeEdit();
  const [first, second] = [openPage(), openPage()];
  expect(await first.ask(nativeOpen.listPendingBackups)).toMatchObject([{ fileId: 'f', backupPath: backup }]);
  expect(await second.ask(nativeOpen.listPendingBackups)).toEqual([]);
  expect(await second.ask(nativeOpen.open, request)).toBe('Native edit is active in another window');
  await second.ask(nativeOpen.cleanupBackup, backup);
  await first.ask(nativeOpen.cleanupBackup, backup, 'true');
  expect(existsSync(backup)).toBe(true);
  first.close();
  expect(await second.ask(nativeOpen.open, request)).toBeUndefined();
  expect([first.heard.length, second.heard.length > 0]).toEqual([0, true]);
});

test('another account sees nothing of it', async () => {
  await freezeEdit();
  const { ask } = openPage();
  expect(await ask(nativeOpen.listPendingBackups)).toHaveLength(1);
  uid = '8';
  expect(await ask(nativeOpen.listPendingBackups)).toEqual([]);
});

test('what nobody needs is removed also while the client runs on, once a day', async () => {
  const { ask } = openPage();
  const dayMs = 24 * 60 * 60 * 1000;
  const folder = path.join(storage.of(uid).sessions.rootDir, randomUUID());
  mkdirSync(folder, { recursive: true });
  await ask(nativeOpen.listPendingBackups);
  vi.setSystemTime(Date.now() + 8 * dayMs);
  expect(existsSync(folder)).toBe(true);
  vi.advanceTimersByTime(dayMs / 24);
  await expect.poll(() => existsSync(folder)).toBe(false);
});
