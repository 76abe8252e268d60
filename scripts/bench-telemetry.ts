// What it costs a person that the client reports: in turn with collectors, without any, and with some that never answer.
// Needs a built client (npm run build). With --idle also ten minutes in which nobody does anything.
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import type { CloudClient } from '../cloud/client/CloudClient';
import type { ReportBody } from '../cloud/collectors/ReportTable';
import { type Client, dropFiles, showFiles } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { questionAddress } from '../shell/messages';
import { median, print, printHeads } from './drive/figures';

const starts = 5;
const files = 2000;
const rounds = 5;
/** After so many, the client tells only the sums for the rest of the hour. */
const toldRounds = 3;

const off = JSON.stringify({ beaconHost: '', telemetryAddress: '', crashReportAddress: '' });
const hanging = ['/collect', '/rum/', '/kv', '/oxwellcontrol/'].map(path => ({
  match: { path },
  hang: true,
}));

/** Somebody's client, with a cloud of its own. */
class Desk {
  /** Of each start: when the first frame was there, and how often the page had stood still for the host. */
  readonly frames: number[] = [];
  readonly reads: number[] = [];
  /** Of each round. */
  readonly uploads: number[] = [];
  readonly longest: number[] = [];
  readonly memory: number[] = [];
  readonly requests: number[] = [];
  readonly beacons: number[] = [];
  private client!: Client;
  private page!: Frame;

  private constructor(
    readonly machine: Machine,
    private readonly cloud: CloudClient,
    private readonly env: NodeJS.ProcessEnv,
  ) {}

  static async open({
    env = {},
    faults = [],
  }: {
    env?: NodeJS.ProcessEnv;
    faults?: object[];
  }): Promise<Desk> {
    const machine = await Machine.start();
    const cloud = machine.cloudClient();
    await cloud.control('PUT', 'faults', faults);
    const client = await machine.startClient({ env });
    await client.signIn();
    await client.quit();
    return new Desk(machine, cloud, env);
  }

  async start(): Promise<void> {
    const began = Date.now();
    this.client = await this.machine.startClient({ env: this.env });
    this.page = await this.client.page('index');
    const seen = await this.page.waitForFunction(address => {
      const [frame] = performance.getEntriesByName('first-contentful-paint');
      if (!frame) return undefined;
      const reads = performance.getEntriesByName(address).filter(read => read.startTime < frame.startTime);
      return { at: performance.timeOrigin + frame.startTime, reads: reads.length };
    }, questionAddress);
    const { at, reads } = (await seen.jsonValue())!;
    this.frames.push(at - began);
    this.reads.push(reads);
  }

  quit = () => this.client.quit();

  async upload(): Promise<void> {
    // From a folder of their own, so that none is there already.
    const name = `round ${this.uploads.length}`;
    const folder = path.join(this.machine.folder, name);
    mkdirSync(folder);
    for (let at = 0; at < files; at++) writeFileSync(path.join(folder, `${at}.txt`), `${name}, ${at}`);
    const { page } = this;
    await showFiles(page);
    await page.locator('[data-row-id]:visible').first().waitFor();
    const [last] = await this.told();
    await page.evaluate(watchFrames);

    const began = performance.now();
    await dropFiles(page, [folder]);
    await page.locator('.side-entry', { hasText: '传输' }).click();
    await page.getByRole('tab', { name: /^上传 \([1-9]/ }).waitFor();
    await page.getByRole('tab', { name: '上传 (0)' }).waitFor({ timeout: 600_000 });
    this.uploads.push(performance.now() - began);
    this.longest.push((await page.evaluate('endWatch()')) as number);

    await page.getByRole('tab', { name: '完成' }).click();
    await page.getByRole('button', { name: '清空全部记录' }).click();
    // Reports of the last files are still on their way.
    await wait(5000);
    const bodies = await this.told(last?.id);
    const timesOf = (wanted: string) => bodies.filter(({ source }) => source === wanted).map(({ at }) => at);
    this.requests.push(timesOf('telemetry').length);
    this.beacons.push(mostInSecond(timesOf('usage')));
    this.memory.push(await memoryOf(page));
  }

  /** The newest first. */
  told = async (after = 0) =>
    (await this.cloud.control('GET', `reports?raw=1&after=${after}`)) as ReportBody[];
}

/** For the page, whose frames it looks at until somebody asks for the longest. */
const watchFrames = `{
  let longest = 0;
  let last = performance.now();
  let coming = requestAnimationFrame(function look(now) {
    longest = Math.max(longest, now - last);
    last = now;
    coming = requestAnimationFrame(look);
  });
  globalThis.endWatch = () => {
    cancelAnimationFrame(coming);
    return longest;
  };
}`;

/** In MiB. */
async function memoryOf(page: Frame): Promise<number> {
  const session = await page.page().context().newCDPSession(page.page());
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 1024 ** 2;
}

/** Over ten seconds: some arrive late, and with the next. */
const mostInSecond = (times: number[]) =>
  Math.max(0, ...times.map(from => times.filter(at => at >= from && at < from + 10_000).length)) / 10;

const tell = (what: string, found: string, goal: string) =>
  console.log(`${what.padEnd(48)}${found.padStart(40)}   ${goal}`);

const desks: Desk[] = [];
try {
  for (const way of [{}, { env: { VD_CONFIG: off } }, { faults: hanging }]) desks.push(await Desk.open(way));
  const [told, silent, stuck] = desks as [Desk, Desk, Desk];
  const inTurn = async (work: (desk: Desk) => Promise<unknown>) => {
    for (const desk of desks) await work(desk);
  };
  for (let run = 0; run < starts; run++) {
    await inTurn(async desk => {
      await desk.start();
      await desk.quit();
    });
  }
  await inTurn(desk => desk.start());
  for (let round = 0; round < rounds; round++) {
    await inTurn(async desk => {
      if (desk !== stuck || round < toldRounds) await desk.upload();
    });
  }

  printHeads('with collectors, and without');
  const compare = (what: string, goal: string, of: 'frames' | 'longest' | 'uploads', desk = told) => {
    const [ms, bare] = [desk, silent].map(each =>
      median(of === 'frames' ? each[of] : each[of].slice(0, toldRounds)),
    );
    print(what, goal, { ms, bare });
  };
  compare('start to the first frame', '1.05', 'frames');
  tell('more reads of the host before it', `${Math.max(0, median(told.reads) - median(silent.reads))}`, '0');
  compare(`longest frame while ${files} files come in`, '50 ms, or 1.1', 'longest');
  compare(`${files} small files up`, '1.05', 'uploads');
  compare('the same while collectors hang', '1.05', 'uploads', stuck);
  tell(`requests with events of ${files} files`, `${Math.max(...told.requests)}`, '10');
  tell('counts of use in a second', `${Math.max(...told.beacons)}`, '100');
  const more = told.memory.map((size, round) => size - silent.memory[round]!);
  tell(
    `MiB more in the page after each ${files} attempts`,
    more.map(size => size.toFixed(1)).join(' '),
    '2, and flat',
  );

  if (process.argv.includes('--idle')) {
    await told.quit();
    await told.start();
    await wait(10_000);
    const [last] = await told.told();
    await wait(10 * 60_000);
    const names = (await told.told(last?.id)).map(({ source }) => source);
    tell('reports in ten idle minutes', names.join(' ') || 'none', 'one of its health');
  }
  await inTurn(desk => desk.quit());
} finally {
  for (const { machine } of desks) await machine.stop();
}
