import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { channels } from '../../bridge/channels';
import { defaultTransfer, noProxy } from '../../common/settings';
import type { StorageChange } from '../../common/storageRecords';
import type { ShellPage } from '../../shell/types';
import { CredentialStore } from '../account/CredentialStore';
import { DeviceIdStore } from '../account/DeviceIdStore';
import { MachineIdentity } from '../account/MachineIdentity';
import { MachineSeal } from '../account/MachineSeal';
import { BridgeRegistry } from '../bridge/registry';
import { SettingsStore } from '../settings/SettingsStore';
import { AppStorageDatabase } from './AppStorageDatabase';
import { removeOldDrafts } from './prepareUserData';
import { registerStorageHandlers } from './storageHandlers';
import { draftOf } from './writeFileWhole';

const newFolder = () => mkdtempSync(path.join(tmpdir(), 'host-stores-'));

/** A machine whose id lies in a file of the test. */
function machine(userData: string, id = 'machine-a') {
  const file = path.join(userData, 'machine-id');
  writeFileSync(file, `${id}\n`);
  return new MachineIdentity(() => 'device', 'linux', { files: [file], missing: '' });
}

const credentials = (userData: string, identity = machine(userData)) =>
  new CredentialStore(new MachineSeal({ machine: identity, userData, secret: '' }), userData);

test('a credential is kept sealed, with its known fields only', async () => {
  const userData = newFolder();
  const more = { hbUf: '3', extra: 'dropped' };
  credentials(userData).saveCredential({ uid: '700001', uidKey: 'session-key', ...more });
  const file = path.join(userData, 'auth/credential.enc');
  expect(readFileSync(file).includes('session-key')).toBe(false);
  expect(statSync(file).mode & 0o777).toBe(0o600);

  const later = credentials(userData);
  await later.preloadCredential();
  expect(later.loadCredential()).toEqual({
    uid: '700001',
    uidKey: 'session-key',
    hbUf: '3',
    savedAt: expect.any(Number),
  });
});

test('a credential is deleted when it is known to be worthless, and only then', () => {
  const userData = newFolder();
  const file = path.join(userData, 'auth/credential.enc');
  const save = () => credentials(userData).saveCredential({ uid: '1', uidKey: 'k' });

  save();
  const silent = [
    () =>
      new MachineIdentity(() => 'device', 'darwin', {
        command: 'false',
        args: [],
        pattern: /x/,
        missing: '',
      }),
    () =>
      new MachineIdentity(() => 'device', 'linux', { files: [path.join(userData, 'nothing')], missing: '' }),
    () => machine(userData, ''),
  ];
  for (const identity of silent) {
    expect(credentials(userData, identity()).loadCredential()).toBeNull();
    expect(credentials(userData).loadCredential()).toMatchObject({ uid: '1' });
  }

  expect(credentials(userData, machine(userData, 'machine-b')).loadCredential()).toBeNull();
  expect(credentials(userData).hasCredential()).toBe(false);

  writeFileSync(file, 'HBCR but much too short');
  expect(credentials(userData).loadCredential()).toBeNull();
  expect(credentials(userData).hasCredential()).toBe(false);
});

test('drafts of killed writes go at the next start, and nothing else does; one that can’t go stops nobody', () => {
  const userData = newFolder();
  new DeviceIdStore(userData).loadOrCreateDeviceId();
  const mine = path.join(userData, 'version/notes.tmp');
  writeFileSync(mine, '');
  const stuck = path.basename(draftOf('a'));
  mkdirSync(path.join(userData, stuck));
  for (const target of ['app-storage.db', 'version/deviceId.json']) {
    writeFileSync(draftOf(path.join(userData, target)), '{"dev');
  }
  removeOldDrafts(userData);
  expect(readdirSync(userData).sort()).toEqual([stuck, 'version']);
  expect(readdirSync(path.dirname(mine)).sort()).toEqual(['deviceId.json', 'notes.tmp']);
});

test('a device id is made once, also in place of a damaged one', () => {
  const userData = newFolder();
  const first = new DeviceIdStore(userData).loadOrCreateDeviceId();
  expect(new DeviceIdStore(userData).loadOrCreateDeviceId()).toBe(first);
  writeFileSync(path.join(userData, 'version/deviceId.json'), '{"deviceId"');
  expect(new DeviceIdStore(userData).loadOrCreateDeviceId()).not.toBe(first);
});

const settings = (userData: string) =>
  new SettingsStore({
    userData,
    downloadsFolder: '/home/me/Downloads',
    seal: new MachineSeal({ machine: machine(userData), userData, secret: '' }),
  });

test('settings have defaults, survive a restart and keep what they do not know', async () => {
  const userData = newFolder();
  const file = path.join(userData, 'settings/settings.json');
  const fresh = settings(userData);
  expect(fresh.getTheme()).toBe('light');
  expect(fresh.getTransfer()).toEqual(defaultTransfer);
  expect(() => statSync(file)).toThrow();

  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, '{"future": [1], "transfer": {"downloadPath": "/d"}, "theme": null}');
  const store = settings(userData);
  store.setTheme('blue');
  store.setProxy({
    ...noProxy,
    type: 'http',
    host: 'proxy',
    port: 3128,
    username: 'me',
    password: 'pass-in-clear',
  });
  store.setLanguage('en-US');
  const text = readFileSync(file, 'utf8');
  expect(text).not.toContain('pass-in-clear');
  expect(JSON.parse(text)).toMatchObject({ future: [1], theme: 'light' });

  const later = settings(userData);
  expect(later.getProxy()).toMatchObject({ host: 'proxy', password: 'pass-in-clear' });
  expect(later.getTransfer()).toEqual({ ...defaultTransfer, downloadPath: '/d' });
});

test('a folder in the place of a file is set aside', () => {
  const userData = newFolder();
  mkdirSync(path.join(userData, 'settings/settings.json'), { recursive: true });
  settings(userData).setTheme('dark');
  expect(settings(userData).getTheme()).toBe('dark');
});

test('a setting that can’t be written is refused, and the one before holds', () => {
  const userData = newFolder();
  const folder = path.join(userData, 'settings');
  const store = settings(userData);
  store.setTheme('dark');
  rmSync(folder, { recursive: true });
  writeFileSync(folder, 'in the way');
  expect(() => store.setTheme('light')).toThrow();
  expect(store.getTheme()).toBe('dark');
});

test.each([
  7,
  'proxy',
  [],
  {},
  { type: 'http', host: 5 },
  { type: 'ftp', host: 'h', port: 1 },
  { type: 'http', host: 'h', port: 99999 },
  { type: 'socks5', host: 'http://h/', port: 1 },
])('a misshaped proxy (%j) costs no other setting', proxy => {
  const userData = newFolder();
  mkdirSync(path.join(userData, 'settings'));
  writeFileSync(path.join(userData, 'settings/settings.json'), JSON.stringify({ proxy, theme: 'dark' }));
  const store = settings(userData);
  expect(store.getProxy()).toMatchObject({ host: '', port: 0 });
  expect(store.getTheme()).toBe('dark');
});

test.each(['{"theme": "da', '["a list"]'])('a damaged settings file (%s) is set aside at a change', text => {
  const userData = newFolder();
  const folder = path.join(userData, 'settings');
  mkdirSync(folder);
  writeFileSync(path.join(folder, 'settings.json'), text);
  const store = settings(userData);
  expect(store.getTheme()).toBe('light');
  store.setTheme('dark');
  store.setTheme('light');
  const aside = readdirSync(folder).filter(name => name.startsWith('settings.json.corrupt-'));
  expect(aside.map(name => readFileSync(path.join(folder, name), 'utf8'))).toEqual([text]);
});

test.each(['SQLITE_FULL', 'SQLITE_CANTOPEN'])('storage: %s costs no entries, nor does a reset then', code => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  const before = new AppStorageDatabase(file);
  before.writeBatch([
    ['note', 'mine'],
    ['theme', 'dark'],
  ]);
  before.close();
  let hasPassed = false;
  const meanwhile = new AppStorageDatabase(file, undefined, path => {
    if (path === file && !hasPassed) throw Object.assign(new Error('not now'), { code });
    return new Database(path);
  });
  const inFile = () => ['note', 'theme'].map(key => new AppStorageDatabase(file).get(key));
  const reset = () => meanwhile.clearAll(key => key === 'note');
  expect(meanwhile.inMemory).toBe(true);
  expect(reset).toThrow();
  expect(inFile()).toEqual(['mine', 'dark']);
  hasPassed = true;
  reset();
  expect(inFile()).toEqual(['mine', undefined]);
});

test('storage: what found the disk full counts at once, and is written with a later change', () => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  let disk!: Database.Database;
  const store = new AppStorageDatabase(file, undefined, path => (disk = new Database(path)));
  store.set('old', 'there');
  disk.pragma('max_page_count = 1');
  const long = 'x'.repeat(100_000);
  expect(() => store.set('tasks', long)).toThrow('full');
  expect(() => store.writeBatch([['journal', long]])).toThrow('full');
  store.remove('old');
  expect([store.get('tasks'), store.get('journal')]).toEqual([long, undefined]);
  disk.pragma('max_page_count = 1000');
  store.set('small', 'news');
  store.close();
  const later = new AppStorageDatabase(file);
  expect(['tasks', 'old', 'small'].map(key => later.get(key))).toEqual([long, undefined, 'news']);
});

test('storage: a kill while the disk is full leaves a task that was to move in a list where it was', () => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  let disk!: Database.Database;
  const store = new AppStorageDatabase(file, undefined, path => (disk = new Database(path)));
  const [list, chunk] = ['transfer_tasks_7', 'transfer_tasks_7:a0'];
  store.set(chunk, 'failed');
  disk.pragma('max_page_count = 1');
  expect(() => store.set(list, `tried again ${'x'.repeat(100_000)}`)).toThrow('full');
  expect(() => store.remove(chunk)).toThrow('no room');
  expect([store.get(chunk), new AppStorageDatabase(file).get(chunk)]).toEqual([undefined, 'failed']);
});

test('storage: other pages hear, too, of a change that found the disk full', () => {
  let disk!: Database.Database;
  const file = AppStorageDatabase.defaultPath(newFolder());
  const database = new AppStorageDatabase(file, undefined, path => (disk = new Database(path)));
  disk.pragma('max_page_count = 1');
  const registry = new BridgeRegistry();
  const heard: unknown[] = [];
  const writer = {} as ShellPage;
  const other = { push: (_channel: string, { key }: StorageChange) => heard.push(key) };
  registerStorageHandlers({
    shell: { app: { pages: () => [writer, other] } },
    registry,
    appStorage: { database },
    recovery: { ignoresWrite: () => false },
    editStorage: { transferLists: { observeTransferListValue: () => {} } },
  } as never);
  registry.send(writer, channels.storage.set, [{ key: 'long', value: 'x'.repeat(100_000) }]);
  registry.send(writer, channels.storage.remove, ['long']);
  expect(heard).toEqual(['long', 'long']);
});

test('storage: a reset that finds no room for what is to stay loses none of it', () => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  let isFull = false;
  const store = new AppStorageDatabase(file, undefined, path => {
    const disk = new Database(path);
    if (isFull) disk.pragma('max_page_count = 1');
    return disk;
  });
  store.set('note', 'mine');
  isFull = true;
  expect(() => store.clearAll(key => key === 'note')).toThrow('full');
  store.close();
  expect(new AppStorageDatabase(file).get('note')).toBe('mine');
});

test('storage: what is written in one turn is read at once, and kept together when the answers settle', async () => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  let disk!: Database.Database;
  const store = new AppStorageDatabase(file, undefined, path => (disk = new Database(path)));
  /** What a kill would leave. */
  const kept = () => new Database(file, { readonly: true }).prepare('SELECT key FROM kv').pluck().all();
  const writes = ['a', 'b'].map(key => store.writeInTurn([[key, 'new']]));
  expect([store.get('a'), kept()]).toEqual(['new', []]);
  await Promise.all(writes);
  expect(kept()).toEqual(['a', 'b']);

  const overtaken = store.writeInTurn([['a', 'old']]);
  store.set('a', 'newer');
  await overtaken;
  expect(store.get('a')).toBe('newer');

  disk.pragma('max_page_count = 1');
  const small = store.writeInTurn([['c', 'x']]);
  expect(() => store.writeInTurn([['long', 'x'.repeat(100_000)]])).toThrow('full');
  const isKept = await small.then(
    () => true,
    () => false,
  );
  expect(kept()).toEqual(isKept ? ['a', 'b', 'c'] : ['a', 'b']);
  store.close();
});

test.each([
  ['a file', AppStorageDatabase.defaultPath],
  ['memory', (folder: string) => path.join(folder, 'no/such/folder')],
])('storage: an overview of %s has short values, and long ones by name', (_where, placeIn) => {
  const store = new AppStorageDatabase(placeIn(newFolder()));
  store.writeBatch([
    ['short', '1234'],
    ['long', '12345'],
    ['journal:1', '1'],
  ]);
  expect(Object.fromEntries(store.overview('journal:', 4))).toEqual({ short: '1234', long: null });
  store.close();
});

test('storage: what was deleted is soon nowhere on the disk, also while others write on and on', async () => {
  const folder = newFolder();
  const storage = new AppStorageDatabase(path.join(folder, 'app-storage.db'));
  const writing = setInterval(() => storage.set('progress', String(performance.now())), 100);
  for (const name of ['diary.txt', 'letter.txt']) {
    const holders = () =>
      readdirSync(folder).filter(file => readFileSync(path.join(folder, file)).includes(name));
    storage.set('upload', `/home/me/${name}`);
    expect(holders()).not.toEqual([]);
    storage.remove('upload');
    await expect.poll(holders).toEqual([]);
    clearInterval(writing);
  }
  storage.close();
});

test('storage: a lock of another program costs no entries', () => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  const before = new AppStorageDatabase(file);
  before.set('tasks', 'mine');
  before.close();
  const holder = new Database(file);
  holder.pragma('locking_mode = EXCLUSIVE');
  holder.exec('BEGIN EXCLUSIVE');
  const impatient = (path: string) => new Database(path, { timeout: 10 });
  expect(new AppStorageDatabase(file, undefined, impatient).inMemory).toBe(true);
  holder.close();
  expect(new AppStorageDatabase(file).get('tasks')).toBe('mine');
});

test('storage: a file that is damaged in its middle heals at the first read there', () => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  const before = new AppStorageDatabase(file);
  const keys = Array.from({ length: 2000 }, (_, index) => `entry-${index}`);
  before.writeBatch(keys.map(key => [key, `${key} ${'text '.repeat(20)}`]));
  before.importLegacy('file://', []);
  before.close();
  const bytes = readFileSync(file);
  const middle = Math.floor(bytes.length / 2 / 4096) * 4096;
  writeFileSync(file, bytes.fill('x', middle, middle + 4 * 4096));

  const store = new AppStorageDatabase(file);
  const left = keys.filter(key => store.get(key) !== undefined);
  expect(left.length).toBeGreaterThan(1800);
  expect(left.length).toBeLessThan(2000);
  store.writeBatch(keys.map(key => [key, 'new']));
  expect(keys.every(key => store.get(key) === 'new')).toBe(true);
  store.close();

  const later = new AppStorageDatabase(file);
  expect([later.rebuilt, later.getMeta('rebuilt_storage')]).toEqual([false, '1']);
  later.clearAll(key => key === 'entry-1');
  expect([later.get('entry-0'), later.getMeta('rebuilt_storage')]).toEqual([undefined, undefined]);
  expect(later.get('entry-1')).toBe('new');
});

test('storage: imports once an origin, reads one account and no other', () => {
  const file = AppStorageDatabase.defaultPath(newFolder());
  const store = new AppStorageDatabase(file);
  store.writeBatch([
    ['transfer_tasks_7', 'main'],
    ['transfer_tasks_7:a0', 'chunk'],
    ['transfer_tasks_70', 'other'],
  ]);
  expect(store.readTransferFamily('transfer_tasks_7', ['file://'])).toBeUndefined();
  expect(
    store.importLegacy('file://', [
      ['transfer_tasks_7', 'old'],
      ['theme', 'dark'],
    ]),
  ).toBe(1);
  expect(store.importLegacy('file://', [['more', 'x']])).toBe(0);
  store.close();

  const later = new AppStorageDatabase(file);
  expect(later.readTransferFamily('transfer_tasks_7', ['file://'])).toEqual(
    new Map([
      ['transfer_tasks_7:a0', 'chunk'],
      ['transfer_tasks_7', 'main'],
    ]),
  );
  expect(later.readTransferFamily('transfer_tasks_8', ['file://'])).toBeUndefined();
  later.close();
});

test('a damaged storage is set aside; without any file it lives in memory', () => {
  const userData = newFolder();
  const file = AppStorageDatabase.defaultPath(userData);
  writeFileSync(file, 'garbage '.repeat(1000));
  const rebuilt = new AppStorageDatabase(file);
  rebuilt.set('key', 'value');
  rebuilt.importLegacy('file://', [['transfer_tasks_7', 'incomplete']]);
  rebuilt.close();
  const later = new AppStorageDatabase(file);
  expect(later.get('key')).toBe('value');
  expect(later.readTransferFamily('transfer_tasks_7', ['file://'])).toBeUndefined();
  later.close();
  expect(readdirSync(userData).some(name => /^app-storage\.db\.corrupt-\d+$/.test(name))).toBe(true);

  const memory = new AppStorageDatabase(path.join(userData, 'no/such/folder/app-storage.db'));
  memory.set('key', 'value');
  expect([memory.inMemory, memory.get('key')]).toEqual([true, 'value']);
});
