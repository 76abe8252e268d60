// How fast files come down, beside aria2c, curl and rclone. Needs a built client (npm run build), and the Debian
// packages nginx-light, aria2, curl and rclone. With --quick each is tried once.
import { execFile, fork } from 'node:child_process';
import { hash, randomFillSync } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { channels } from '../bridge/channels';
import { isTerminalTransferStatus } from '../common/transferTask';
import { heard, invoke } from '../e2e/bridge';
import { until } from '../e2e/client';
import { isInstalled, Machine } from '../e2e/machine';
import { buildHost } from './build.mjs';
import { median, print, printHeads } from './drive/figures';
import { FileSite } from './engine/FileSite';
import type { OwnOrder, SourceFile } from './engine/ownDownloads';

const runs = process.argv.includes('--quick') ? 1 : 5;
const run = promisify(execFile);

/** Each with as many connections as it can have. What follows is the target, and for some the addresses. */
const tools: Record<string, string> = {
  aria2c: '-q -x4 -s4 -k1M -j10 -Z --file-allocation=none -d',
  curl: '-sf -Z --parallel-max 10 --remote-name-all --output-dir',
  rclone:
    'copy --transfers 10 --checkers 10 --multi-thread-streams 4 --multi-thread-cutoff 1M --http-url SITE :http:',
};

/** New random files in a folder of the site. */
function makeFiles(site: string, name: string, count: number, fileSize: number): SourceFile[] {
  mkdirSync(path.join(folder, name));
  const content = Buffer.alloc(fileSize);
  return Array.from({ length: count }, (_, at) => {
    const filename = `${at}.bin`;
    writeFileSync(path.join(folder, name, filename), randomFillSync(content));
    const fileSha1 = hash('sha1', content);
    return { filename, downloadUrl: `${site}/${name}/${filename}`, fileSize, fileSha1 };
  });
}

async function load(way: OwnOrder['way'], files: SourceFile[], target: string): Promise<void> {
  own.send({ way, files, target });
  const [failure] = await once(own, 'message');
  if (failure) throw new Error(failure);
}

/** Into a fresh folder. */
async function timed(work: (target: string) => Promise<unknown>): Promise<number> {
  const target = path.join(folder, 'target');
  mkdirSync(target);
  await run('sync'); // The disk may still be busy with what came before.
  const start = performance.now();
  await work(target);
  const ms = performance.now() - start;
  rmSync(target, { recursive: true });
  return ms;
}

async function compare(title: string, files: SourceFile[]): Promise<void> {
  const urls = files.map(file => file.downloadUrl);
  const site = path.dirname(urls[0]!);
  const source = path.join(folder, path.basename(site));
  const contents = files.map(({ filename }) => path.join(source, filename));
  const useTool = (tool: string) => (target: string) => {
    const args = tools[tool]!.replace('SITE', site).split(' ');
    return run(tool, [...args, target, ...(tool === 'rclone' ? [] : urls)]);
  };
  const ways = new Map<string, (target: string) => Promise<unknown>>([
    ['engine', target => load('engine', files, target)],
    ['service', target => load('service', files, target)],
    ['sha1sum', () => run('sha1sum', contents)],
    ...present.map(tool => [tool, useTool(tool)] as const),
  ]);
  const times = new Map([...ways.keys()].map(name => [name, [] as number[]]));
  for (let turn = 0; turn < runs; turn++)
    for (const [name, work] of ways) times.get(name)!.push(await timed(work));
  const of = (name: string) => median(times.get(name)!);
  for (const tool of present)
    print(`${title}: engine, ${tool}`, 'under 1.0', { ms: of('engine'), bare: of(tool) });
  for (const tool of present) {
    const figures = { ms: of('service'), bare: of(tool) + of('sha1sum') };
    print(`${title}: checked, ${tool} + sha1sum`, 'under 1.0', figures);
  }
}

const memoryOf = (pid: number) =>
  Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))![1]) / 1024;

/** What ten big downloads at once leave of the host for everything else. */
async function burden(file: SourceFile): Promise<void> {
  const machine = await Machine.start();
  try {
    const client = await machine.startClient();
    const page = await client.signIn();
    await page.locator('.storage-button').waitFor();
    const progress = await heard(page, channels.transfer.progressBatch);
    const before = memoryOf(client.program.pid);
    let most = before;
    const waits: number[] = [];
    const start = performance.now();
    for (let at = 0; at < 10; at++) {
      const downloadInfo = { ...file, filename: `${at}.bin`, speedLimit: 0, channelCount: 4 };
      await invoke(page, channels.download.start, {
        taskId: `${at}`,
        savePath: machine.folder,
        downloadInfo,
      });
    }
    await until(async () => {
      waits.push(
        ...(await page.evaluate(async () => {
          const times: number[] = [];
          while (times.length < 20) {
            const start = performance.now();
            await vdBridge.tab.listTabs();
            times.push(performance.now() - start);
          }
          return times;
        })),
      );
      most = Math.max(most, memoryOf(client.program.pid));
      const ends = (await progress()).flat().filter(({ status }) => isTerminalTransferStatus(status));
      const failed = ends.find(({ status }) => status !== 'completed');
      if (failed) throw new Error(`${failed.name}: ${failed.errorMessage}`);
      return ends.length === 10;
    }, 300_000);
    print('10 × 1 GiB at once, checked', '', { ms: performance.now() - start });
    console.log(`a bridge request meanwhile, median: ${median(waits).toFixed(1)} ms (goal 20 ms)`);
    console.log(`growth of the host's memory: ${(most - before).toFixed(0)} MiB (goal under 250)`);
  } finally {
    await machine.stop();
  }
}

const missing = ['nginx', ...Object.keys(tools)].filter(program => !isInstalled(program));
if (missing.length) console.log(`Not installed: ${missing.join(', ')}`);
if (missing.includes('nginx')) process.exit(); // nothing else serves the files
const present = Object.keys(tools).filter(tool => !missing.includes(tool));

const folder = mkdtempSync(path.join(tmpdir(), 'bench-engine-'));
const site = await FileSite.start(folder);
// Built as the client is: what runs from its sources is slower.
const built = fileURLToPath(new URL('../.cache/bench-engine/', import.meta.url));
await buildHost('scripts/engine/ownDownloads.ts', built);
const own = fork(path.join(built, 'index.js'), [folder], {
  env: { ...process.env, NODE_ENV: 'production' },
  execArgv: [],
  stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
});
try {
  await once(own, 'message');
  const small = makeFiles(site.near, 'small', 2000, 16 * 1024);
  const big = makeFiles(site.near, 'big', 1, 2 ** 30);
  const far = makeFiles(site.far, 'far', 1, 128 * 2 ** 20);
  // The client, too, runs for long before it is asked, and its threads with it.
  for (const way of ['engine', 'service'] as const)
    await timed(target => load(way, [...small.slice(0, 500), { ...big[0]!, filename: 'big.bin' }], target));
  printHeads('the client, beside another tool');
  await compare('1 GiB', big);
  await compare('2,000 × 16 KiB', small);
  await compare('128 MiB, slow line', far);
  await burden(big[0]!);
} finally {
  own.kill();
  await site.stop();
  rmSync(folder, { recursive: true });
}
