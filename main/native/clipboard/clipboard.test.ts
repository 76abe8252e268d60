import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import type { OfferedFiles } from './ClipboardMonitor';
import { ClipboardNativeService } from './ClipboardNativeService';
import { writeCommand, writeFilePaths, writeScript } from './filePaths';
import { PastedFiles } from './PastedFiles';
import { X11ClipboardMonitor } from './X11ClipboardMonitor';
import { readCopiedFiles } from './xclip';

/** A system whose clipboard takes files, and whose file manager can paste them. */
function desktop() {
  const folder = mkdtempSync(path.join(tmpdir(), 'clipboard-'));
  let files: string[] = [];
  let pasted: (newPath: string) => void = () => {};
  const native = {
    copy: (file: string) => void (files = [file]),
    getClipboardFiles: () => ({ filePaths: files, cut: false }),
    registerPasteReceiver: (receive: typeof pasted) => void (pasted = receive),
    clipboardChanged: () => {},
    clearClipboard: () => void (files = []),
  };
  const service = new ClipboardNativeService(native, { path: folder, isOwn: false });
  const heard = vi.fn();
  service.onPasteReceived(heard);
  const paste = (name: string, text = '') => {
    const copy = path.join(folder, 'pasted', name);
    mkdirSync(path.dirname(copy), { recursive: true });
    writeFileSync(copy, text);
    pasted(copy);
    return copy;
  };
  return { folder, native, service, heard, paste, hold: (...paths: string[]) => (files = paths) };
}

test('copied cloud items can be pasted again and again, cut ones once', () => {
  const { service, heard, paste } = desktop();
  const copied = service.copy('copied items', () => {});
  const copy = paste(copied);
  expect(heard).toHaveBeenCalledWith('copied items', path.dirname(copy));
  expect(existsSync(copy)).toBe(false);
  expect(service.paste()).toEqual({ type: 'placeHolder', context: 'copied items' });

  const cut = service.cut(
    'cut items',
    () => {},
    () => {},
  );
  expect(service.getPasteValue()).toEqual({ type: 'cutPlaceHolder', context: 'cut items' });
  expect(service.paste()).toEqual({ type: 'cutPlaceHolder', context: 'cut items' });
  expect(service.paste()).toEqual({ type: 'none' });
  heard.mockClear();
  paste(cut);
  expect(heard).not.toHaveBeenCalled();
});

test('local files are answered as they are, and a pasted file of the user stays', () => {
  const { service, hold, paste } = desktop();
  hold('/home/me/a.txt');
  expect(service.getPasteValue()).toEqual({ type: 'file', filePaths: ['/home/me/a.txt'], isCut: false });
  expect(existsSync(paste('holiday.jpg'))).toBe(true);
  expect(existsSync(paste('3f2b1c9e-1111-4aaa-8bbb-123456789abc', 'not empty'))).toBe(true);
});

test('a file manager gets an answer also when nothing can be fetched for it', async () => {
  const { folder, native } = desktop();
  const file = path.join(folder, 'file');
  writeFileSync(file, '');
  const offer = vi.fn<(files: OfferedFiles) => void>();
  const pastedFiles = new PastedFiles(path.join(file, 'no folder'));
  const service = new ClipboardNativeService(
    { ...native, offer },
    { path: folder, isOwn: false },
    pastedFiles,
  );
  service.copy('copied items', () => {});
  expect(await offer.mock.lastCall![0].fetch()).toEqual([]);
});

test('copies that may be private go as soon as a file manager has had time for them, unfinished ones at once, and what it moves away stays and never comes back', async () => {
  const { folder, native } = desktop();
  const offer = vi.fn<(files: OfferedFiles) => void>();
  const pastedFiles = new PastedFiles(path.join(folder, 'handed'));
  const service = new ClipboardNativeService(
    { ...native, offer },
    { path: folder, isOwn: false },
    pastedFiles,
  );
  const files: string[] = [];
  service.onPasteReceived((name, into) => {
    const file = path.join(into, String(name));
    files.push(file);
    writeFileSync(file, 'text');
    void service.handOver(into, name !== 'unfinished');
  });
  const paste = () => offer.mock.lastCall![0].fetch();
  const nothing = () => {};
  service.copy('copied', nothing);
  await paste();
  for (const name of ['cut', 'unfinished']) {
    service.cut(name, nothing, nothing);
    await paste();
  }
  const left = () => files.filter(file => existsSync(file)).map(file => path.basename(file));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  pastedFiles.dropCopies();
  vi.advanceTimersByTime(4 * 60_000);
  await expect.poll(left).toEqual(['copied', 'cut']);
  vi.advanceTimersByTime(60_000);
  await expect.poll(left).toEqual(['cut']);
  const cut = files.find(file => existsSync(file))!;
  rmSync(cut);
  await expect.poll(() => statSync(path.dirname(cut)).mode & 0o222).toBe(0);
});

test('no path can end the text that it stands in', () => {
  expect(writeScript(['/a"b\\c'])).toContain('fileURLWithPath:"/a\\"b\\\\c"');
  expect(writeCommand(["C:/it's/\u2019$x"])).toContain("Add('C:\\it''s\\\u2019\u2019$x')");
});

/** The program that reads the clipboard does this instead. */
function replaceXclip(script: string): void {
  const folder = mkdtempSync(path.join(tmpdir(), 'clipboard-'));
  writeFileSync(path.join(folder, 'xclip'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const { PATH } = process.env;
  process.env.PATH = `${folder}:${PATH}`;
  onTestFinished(() => {
    process.env.PATH = PATH;
    rmSync(folder, { recursive: true });
  });
}

test('files of a file manager are seen where programs are slow to start', async () => {
  replaceXclip('sleep 1.2; printf "copy\\nfile:///tmp/a"');
  expect((await readCopiedFiles()).filePaths).toEqual(['/tmp/a']);
});

const programs = ['Xvfb', 'xclip'].every(name =>
  (process.env.PATH ?? '').split(':').some(folder => existsSync(path.join(folder, name))),
);

describe.skipIf(!programs)('on a real display', () => {
  let display: ReturnType<typeof spawn>;
  beforeAll(async () => {
    display = spawn('Xvfb', ['-displayfd', '1', '-nolisten', 'tcp'], { stdio: ['ignore', 'pipe', 'ignore'] });
    const number = await new Promise<string>(resolve =>
      display.stdout?.once('data', data => resolve(String(data))),
    );
    vi.stubEnv('DISPLAY', `:${number.trim()}`);
  });
  afterAll(() => {
    vi.unstubAllEnvs();
    display.kill();
  });

  test('files of a file manager are seen, with their names and whether they were cut', async () => {
    const paths = ['/tmp/一 份 100%.txt', "/tmp/it's #1?.txt"];
    await writeFilePaths(paths, 'linux');
    const monitor = new X11ClipboardMonitor();
    const changed = vi.fn();
    monitor.clipboardChanged(changed);
    await monitor.ready;
    expect(monitor.getClipboardFiles()).toEqual({ filePaths: paths, cut: false });

    const manager = spawn('xclip', ['-selection', 'clipboard', '-t', 'x-special/gnome-copied-files'], {
      stdio: ['pipe', 'ignore', 'ignore'],
    });
    // The second name is in the letters of another time.
    manager.stdin.end('cut\nfile:///tmp/a\nfile:///tmp/%CE%D2');
    const cut = ['/tmp/a', '/tmp/\uFFFD\uFFFD'];
    await expect.poll(() => monitor.getClipboardFiles()).toEqual({ filePaths: cut, cut: true });
    expect(changed).toHaveBeenCalled();

    // What isn't ours stays.
    monitor.clearClipboard();
    expect((await readCopiedFiles()).filePaths).toEqual(cut);

    changed.mockClear();
    // More than one request to the server can hold.
    const many = Array.from({ length: 5000 }, (_, index) => `/tmp/the folder of one paste/文件 ${index}.txt`);
    const fetch = vi.fn(async () => many);
    monitor.offer({ isCut: true, fetch });
    expect(monitor.getClipboardFiles().filePaths).toEqual([]);
    let reads = 0;
    const read = () => {
      reads++;
      return readCopiedFiles();
    };
    await expect.poll(read).toEqual({ filePaths: many, cut: true });
    // A busy machine may need more than one read.
    expect(fetch.mock.calls.length).toBeLessThanOrEqual(reads);
    monitor.clearClipboard();
    await expect.poll(readCopiedFiles).toEqual({ filePaths: [], cut: false });
    expect(changed).not.toHaveBeenCalled();

    // What others have there is still being read. That must not ask for what is copied here.
    replaceXclip(`case "$*" in *-o) sleep 1;; esac; PATH='${process.env.PATH}' exec xclip "$@"`);
    await writeFilePaths(paths, 'linux');
    await wait(300);
    fetch.mockClear();
    monitor.offer({ isCut: false, fetch });
    await monitor.ready;
    expect(monitor.getClipboardFiles().filePaths).toEqual([]);
    await wait(1500);
    expect(fetch).not.toHaveBeenCalled();
  });
});
