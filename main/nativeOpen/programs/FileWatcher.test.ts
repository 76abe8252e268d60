import {
  appendFileSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type TestContext, test, vi } from 'vitest';
import { fileVersionOf } from '../records/fileVersion';
import { type EditorWatch, FileWatcher } from './FileWatcher';
import { ProcessDetector } from './ProcessDetector';

/** Files rest so long that a busy machine finishes each of the saves below meanwhile. */
const times = { pollMs: 40, settleMs: 1000, processCheckMs: 30, lookMs: 60_000 };
/** In which everything that is still under way has been told. */
const rest = () => wait(1300);

interface Scene {
  folder: string;
  file: string;
  heard: string[];
}

/** A watched file. What is heard of it is written down. */
function watchFile(
  { onTestFinished }: Pick<TestContext, 'onTestFinished'>,
  watched: (scene: Scene) => Partial<EditorWatch> = () => ({}),
  detector = new ProcessDetector(),
): Scene {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-watch-'));
  const file = path.join(folder, '文 件.txt');
  const heard: string[] = [];
  writeFileSync(file, 'first');
  const watcher = new FileWatcher(detector, times);
  onTestFinished(() => {
    watcher.dispose();
    rmSync(folder, { recursive: true, force: true });
  });
  const usual: EditorWatch = {
    fileId: 'f',
    parentDir: folder,
    localPath: file,
    appName: 'system',
    initialStat: fileVersionOf(statSync(file)),
    onChanged: () => heard.push('changed'),
    onFileBeside: other => heard.push(path.basename(other)),
    onFileGone: () => heard.push('gone'),
    onClosed: () => heard.push('closed'),
  };
  watcher.addWatches([{ ...usual, ...watched({ folder, file, heard }) }]);
  return { folder, file, heard };
}

const beside = (file: string) => path.join(path.dirname(file), '.goutputstream-X');

test.concurrent.for<{ way: string; save(file: string): void | Promise<void>; hears: string[] }>([
  { way: 'nothing', save() {}, hears: [] },
  { way: 'saved beside', save: file => writeFileSync(beside(file), 'x'), hears: ['.goutputstream-X'] },
  {
    way: 'beside a draft',
    async save(file) {
      writeFileSync(beside(file), 'x');
      await wait(60);
      rmSync(beside(file));
    },
    hears: [],
  },
  { way: 'rewritten', save: file => writeFileSync(file, 'again'), hears: ['changed'] },
  {
    way: 'replaced',
    save(file) {
      writeFileSync(beside(file), 'again');
      renameSync(beside(file), file);
    },
    hears: ['changed'],
  },
  {
    way: 'emptied, then written',
    async save(file) {
      writeFileSync(file, '');
      await wait(60);
      writeFileSync(file, 'again');
    },
    hears: ['changed'],
  },
  {
    way: 'removed, then written',
    async save(file) {
      rmSync(file);
      await wait(60);
      writeFileSync(file, 'again');
    },
    hears: ['changed'],
  },
  {
    way: 'written slowly',
    async save(file) {
      for (let part = 0; part < 6; part++) {
        appendFileSync(file, 'more');
        await wait(50);
      }
    },
    hears: ['changed'],
  },
  { way: 'removed', save: file => rmSync(file), hears: ['gone'] },
  {
    way: 'removed with its folder',
    save: file => rmSync(path.dirname(file), { recursive: true }),
    hears: ['gone'],
  },
])('a file that is $way is heard of as $hears', async ({ save, hears }, context) => {
  const { file, heard } = watchFile(context);
  await rest();
  await save(file);
  await context.expect.poll(() => heard).toEqual(hears);
  await rest();
  context.expect(heard).toEqual(hears);
});

test.concurrent('a save that came before the watch began is heard of', async context => {
  const { heard } = watchFile(context, ({ file }) => {
    const initialStat = fileVersionOf(statSync(file));
    utimesSync(file, 1, 1);
    return { initialStat };
  });
  await context.expect.poll(() => heard).toEqual(['changed']);
});

test.concurrent.for([
  { editor: 'that closes', runs: [false, false, true, true, false], hears: ['changed', 'closed'] },
  { editor: 'that never starts', runs: Array(6).fill(false), hears: ['changed', 'closed'] },
])('an editor $editor is given up in time, after its last save', async ({ runs, hears }, context) => {
  let checks = 0;
  let file = '';
  const detector = {
    async isAppRunning(_name: string) {
      const isRunning = runs[checks++] ?? true; // closed too late, it would never be
      if (checks === runs.length) writeFileSync(file, 'last');
      return isRunning;
    },
  } as ProcessDetector;
  const scene = watchFile(context, () => ({ appName: 'Microsoft Word' }), detector);
  file = scene.file;
  await context.expect.poll(() => scene.heard).toEqual(hears);
});

test('of many files the 20 used last are watched, and the others looked at once a minute', async context => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const root = mkdtempSync(path.join(tmpdir(), 'harbel-watch-'));
  const watcher = new FileWatcher(new ProcessDetector(), times);
  context.onTestFinished(() => {
    watcher.dispose();
    vi.useRealTimers();
    rmSync(root, { recursive: true, force: true });
  });
  const heard: number[] = [];
  const files = Array.from({ length: 22 }, (_, index): EditorWatch => {
    const parentDir = path.join(root, String(index));
    const localPath = path.join(parentDir, 'a.txt');
    mkdirSync(parentDir);
    writeFileSync(localPath, 'first');
    const initialStat = fileVersionOf(statSync(localPath));
    const onChanged = () => heard.push(index);
    const others = { onFileBeside() {}, onFileGone() {}, onClosed() {} };
    return { fileId: 'f', parentDir, localPath, appName: 'system', initialStat, onChanged, ...others };
  });
  watcher.addWatches(files);
  const save = (index: number) => writeFileSync(files[index]!.localPath, `save ${heard.length}`);
  const hears = (indexes: number[]) => context.expect.poll(() => heard).toEqual(indexes);

  save(0);
  save(21);
  await rest();
  await hears([21]);
  vi.advanceTimersByTime(times.lookMs);
  await hears([21, 0]);
  // It has taken the place of the one that nobody has used for longest.
  save(2);
  save(0);
  await rest();
  await hears([21, 0, 0]);
});
