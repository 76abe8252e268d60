import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { hasSmallDisk } from '../../e2e/SmallDisk';
import { Dice } from './Dice';
import { keepClient } from './keepClient';
import { findings, settle } from './outcome';
import { Scene } from './Scene';
import { download, type Model, type Round, steps, upload } from './steps';

const stepsInRound = 25;
const mostShown = 10;

async function playRound(scene: Scene, seed: number): Promise<boolean> {
  console.log(`\n— seed ${seed}`);
  const dice = new Dice(seed);
  const model: Model = {
    cloud: {},
    disk: {},
    settled: [],
    uploaded: [],
    downloaded: [],
    loose: new Set(),
    doomed: new Set(),
    replaced: new Set(),
    doubled: new Set(),
    begun: new Map(),
    fullSince: Number.POSITIVE_INFINITY,
    made: 0,
  };
  const startedAt = performance.now();
  const say = (step: string) =>
    console.log(`${((performance.now() - startedAt) / 1000).toFixed(1).padStart(6)} s  ${step}`);
  const round: Round = { scene, model, dice, say };

  for (let count = 0; count < 4; count++) await upload(round);
  await settle(scene);
  model.settled = model.uploaded;
  model.uploaded = [];
  await download(round);
  await settle(scene);
  model.downloaded = [];
  await scene.slowWith();
  for (let count = 0; count < stepsInRound; count++) {
    await dice.pick(steps)(round);
    await wait(dice.below(1500));
  }
  say('lift the faults and start all');
  const rows = await settle(scene);
  const found = await findings(scene, model, rows);
  for (const { text } of rows) console.log(`          ${text}`);
  for (const finding of found.slice(0, mostShown)) console.log(`FOUND     ${finding}`);
  if (found.length > mostShown) console.log(`FOUND     and ${found.length - mostShown} more`);
  say(`${Object.keys(model.cloud).length} in the cloud, ${Object.keys(model.disk).length} on the disk`);
  return !found.length;
}

/** Nothing of a round is left for the next but what the client remembers. */
async function clear(scene: Scene): Promise<void> {
  const buttons = [
    ['上传', '全部取消'],
    ['下载', '全部取消'],
    ['下载', '清空失败项'],
    ['完成', '清空全部记录'],
  ] as const;
  for (const [tab, label] of buttons) {
    await scene.transfers.open(tab);
    await scene.transfers.pressIfThere(label);
  }
  await scene.drive.clear();
  for (const folder of [scene.sources, scene.downloads])
    for (const name of readdirSync(folder)) rmSync(path.join(folder, name), { recursive: true });
}

async function keepTraces({ machine, files }: Scene, seed: number): Promise<void> {
  const folder = path.join(tmpdir(), `shuffle-${seed}`);
  await keepClient(machine, files.frame, folder);
  writeFileSync(path.join(folder, 'cloud.log'), machine.cloud.output);
  console.log(`FOUND     The logs and a picture of the page lie in ${folder}`);
}

/** One person and one client, whose disks get full and whose cloud gets killed, too. */
export async function shuffleAlone({
  seed: first,
  minutes,
}: {
  seed: number;
  minutes: number;
}): Promise<void> {
  if (!hasSmallDisk) console.log('Only root can make small disks: none gets full.');
  const end = performance.now() + minutes * 60_000;
  let scene = await Scene.open();
  let isStopped = false;
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.once(signal, () => {
      isStopped = true;
      // Whatever is being done there fails.
      void scene.close();
    });
  try {
    for (let seed = first; performance.now() < end; seed++) {
      try {
        const isFine = await playRound(scene, seed);
        if (!isFine) {
          process.exitCode = 1;
          await keepTraces(scene, seed);
        }
        await clear(scene);
      } catch (error) {
        if (isStopped) break;
        console.log('FOUND    ', error);
        process.exitCode = 1;
        await keepTraces(scene, seed);
        await scene.close();
        scene = await Scene.open();
      }
    }
  } finally {
    await scene.close();
  }
}
