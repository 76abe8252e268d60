import { spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { sessionBus } from 'dbus-next';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestBrowser } from '../../../e2e/testBrowser';
import { hasBusDaemon, TestBus } from '../../../e2e/testBus';
import { Bus } from '../bus';
import { Extension } from '../extension';
import { BusInterface } from '../tray/busInterface';
import { LinuxDesktop } from './desktop';
import { DesktopEntries } from './desktopEntries';

const log = { info() {}, warn: vi.fn(), error: vi.fn() };
const noBus = new Bus({ name: 'session', open: () => sessionBus({ busAddress: 'unix:path=/nowhere' }), log });
const hasXdg = existsSync('/usr/bin/xdg-open');
let folder: string;
let desktop: LinuxDesktop;

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'harbel-desktop-'));
  vi.stubEnv('HOME', folder);
  vi.stubEnv('XDG_DATA_HOME', path.join(folder, 'data'));
  vi.stubEnv('XDG_CONFIG_HOME', path.join(folder, 'config'));
  desktop = new LinuxDesktop({ extension: new Extension(''), sessionBus: noBus, log });
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** A program that writes down its arguments, one a line. */
function recorder(name: string, exitCode = 0): { program: string; lines(): string[] } {
  const program = path.join(folder, name);
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" >> '${program}.log'\nexit ${exitCode}\n`, {
    mode: 0o755,
  });
  return { program, lines: () => readFileSync(`${program}.log`, 'utf8').trimEnd().split('\n') };
}

test('what is opened reaches the desktop as one argument, and its failure is told', async () => {
  const opened = recorder('xdg-open');
  vi.stubEnv('PATH', folder);
  await desktop.openExternal('https://a.example/?q=$(touch x)&b="1"');
  expect(await desktop.openPath('/a b/文件.txt')).toBeUndefined();
  desktop.showItemInFolder('/a b/文件.txt');
  await expect
    .poll(() => opened.lines())
    .toEqual(['https://a.example/?q=$(touch x)&b="1"', '/a b/文件.txt', '/a b']);
  recorder('xdg-open', 2);
  expect(await desktop.openPath('/nothing')).toBe('no-file');
  expect(await desktop.openPath(folder)).toBe('no-program');
  await expect(desktop.openExternal('https://a.example')).rejects.toThrow();
});

test('a program that is opened gets the surroundings of its user, not those of the client', async () => {
  const file = path.join(folder, 'surroundings');
  writeFileSync(path.join(folder, 'gio'), `#!/bin/sh\nexport -p > '${file}'\n`, { mode: 0o755 });
  for (const [name, value] of Object.entries({ PATH: folder, NODE_ENV: 'production', VD_QUIT_CODE: '76' }))
    vi.stubEnv(name, value);
  await desktop.openPath(folder);
  const given = readFileSync(file, 'utf8');
  expect(given).toContain(`HOME='${folder}'`);
  expect(given).not.toMatch(/NODE_ENV|VD_/);
});

test.skipIf(!hasBusDaemon)('the file manager marks the item where it can', async ({ onTestFinished }) => {
  const testBus = await TestBus.start();
  const open = () => sessionBus({ busAddress: testBus.address });
  const shown: string[][] = [];
  class FileManager extends BusInterface {
    ShowItems(addresses: string[]) {
      shown.push(addresses);
    }
  }
  FileManager.configureMembers({ methods: { ShowItems: { inSignature: 'ass' } } });
  const manager = open();
  manager.export('/org/freedesktop/FileManager1', new FileManager('org.freedesktop.FileManager1'));
  await manager.requestName('org.freedesktop.FileManager1');
  const bus = new Bus({ name: 'session', open, log });
  onTestFinished(async () => {
    await bus.close();
    manager.disconnect();
    testBus.stop();
  });
  new LinuxDesktop({ extension: new Extension(''), sessionBus: bus, log }).showItemInFolder('/a b/文');
  await expect.poll(() => shown).toEqual([['file:///a%20b/%E6%96%87']]);
});

test('the trash takes exactly the named file', async () => {
  for (const name of ['a*', 'ab']) writeFileSync(path.join(folder, name), name);
  await desktop.trash(path.join(folder, 'a*'));
  expect(existsSync(path.join(folder, 'ab'))).toBe(true);
  const trashed = path.join(folder, 'data/Trash/files');
  expect(readdirSync(trashed).map(name => readFileSync(path.join(trashed, name), 'utf8'))).toEqual(['a*']);
  await expect(desktop.trash(path.join(folder, 'a*'))).rejects.toThrow('ENOENT');
});

test('text goes to the clipboard and comes back unchanged', async ({ onTestFinished }) => {
  const browser = await TestBrowser.start();
  onTestFinished(() => browser.close());
  const extension = new Extension(path.join(import.meta.dirname, '../../extension'));
  await extension.start(browser.protocol);
  const clipboard = new LinuxDesktop({ extension, sessionBus: noBus, log });
  for (const text of ['港\r\n "b"', '']) {
    await clipboard.writeClipboardText(text);
    expect(await clipboard.readClipboardText()).toBe(text);
  }
});

test.skipIf(!hasXdg)('a link of our own starts the client', async () => {
  mkdirSync(path.join(folder, 'data'));
  const client = recorder('client');
  const command = ['/bin/sh', client.program, '--from=link'];
  await new DesktopEntries({ id: 'harbel-test', name: 'Test', command }).registerUrlScheme('harbel-test');
  const link = 'harbel-test://download?share_key=a&b=1';
  spawnSync('xdg-open', [link], { env: { ...process.env, DISPLAY: ':9' } });
  await expect.poll(() => client.lines()).toEqual(['--from=link', link]);
});

test('where nothing renews the list that browsers ask, the person’s own list names the client', async () => {
  const registered = recorder('xdg-mime');
  vi.stubEnv('PATH', folder);
  const list = path.join(folder, 'config/mimeapps.list');
  const entries = new DesktopEntries({ id: 'harbel-test', name: 'Test', command: ['client'] });
  await entries.registerUrlScheme('harbel-test');
  writeFileSync(list, `[Default Applications]\na/b=c.desktop\n\n[Added Associations]\nd/e=f.desktop;\n`);
  for (let start = 0; start < 2; start++) await entries.registerUrlScheme('harbel-test');
  expect(readFileSync(list, 'utf8').split('\n')).toEqual([
    '[Default Applications]',
    'a/b=c.desktop',
    '',
    '[Added Associations]',
    'x-scheme-handler/harbel-test=harbel-test.desktop;',
    'd/e=f.desktop;',
    '',
  ]);
  expect(registered.lines().slice(-1)).toEqual(['x-scheme-handler/harbel-test']);
});

test('the client starts at login only while it is wanted', async () => {
  const entries = new DesktopEntries({ id: 'harbel-test', name: 'Test', command: ['/a b/$x', '50%'] });
  expect(await entries.startsAtLogin()).toBe(false);
  await entries.setStartsAtLogin(true);
  expect(await entries.startsAtLogin()).toBe(true);
  const item = path.join(folder, 'config/autostart/harbel-test.desktop');
  const entry = readFileSync(item, 'utf8');
  expect(entry).toContain('\nExec="/a b/\\\\$x" "50%%"\n');
  // As an older client wrote it, and the desktop's settings since.
  writeFileSync(item, entry.replace(/Exec=.*/, 'Exec=client --remote-debugging-port=1\nHidden=true'));
  await entries.renewLoginItem();
  expect(readFileSync(item, 'utf8')).toBe(entry.replace(/(Exec=.*)/, '$1\nHidden=true'));
  expect(await entries.startsAtLogin()).toBe(false);
  await entries.setStartsAtLogin(true);
  expect(await entries.startsAtLogin()).toBe(true);
  await entries.setStartsAtLogin(false);
  await entries.renewLoginItem();
  expect(await entries.startsAtLogin()).toBe(false);
});
