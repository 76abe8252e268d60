import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Fault } from '../../cloud/control/Faults';
import { dropFiles } from '../../e2e/client';
import type { Dice } from './Dice';
import { makeThing } from './makeThing';
import type { Scene } from './Scene';
import { partOf, renamed, type Tree, take, treeOfDisk } from './Tree';

/** What must have come of all steps in the end. */
export interface Model {
  cloud: Tree;
  disk: Tree;
  /** Files and folders of the main folder that were there before the first step. */
  settled: string[];
  /** What went up since, and what came down. */
  uploaded: string[];
  downloaded: string[];
  /** Some of their files may be missing: they were canceled, or the client was killed before it had noted them. */
  loose: Set<string>;
  /** When each was last asked for. */
  begun: Map<string, number>;
  /** So many things were made. */
  made: number;
}

export interface Round {
  scene: Scene;
  model: Model;
  dice: Dice;
  say: (step: string) => void;
}

type Step = (round: Round) => Promise<void>;

export const upload: Step = async ({ scene, model, dice, say }) => {
  const name = makeThing(scene.sources, ++model.made, dice);
  say(`upload ${name}`);
  Object.assign(model.cloud, partOf(treeOfDisk(scene.sources), name));
  model.uploaded.push(name);
  await drop(scene, name);
  model.begun.set(name, performance.now());
};

const uploadAgain: Step = async ({ scene, model, dice, say }) => {
  if (!model.uploaded.length) return;
  const name = dice.pick(model.uploaded);
  say(`upload ${name} again`);
  await drop(scene, name);
};

const download: Step = async ({ scene, model, dice, say }) => {
  const names = model.settled.filter(name => !model.downloaded.includes(name));
  if (!names.length) return;
  const name = dice.pick(names);
  say(`download ${name}`);
  Object.assign(model.disk, partOf(model.cloud, name));
  model.downloaded.push(name);
  await scene.select(name);
  await scene.files.press('Control+d');
  await scene.files.frame.getByRole('dialog', { name: '下载到' }).waitFor();
  await scene.files.press('Enter');
  model.begun.set(name, performance.now());
};

const rename: Step = async ({ scene, model, dice, say }) => {
  if (!model.settled.length) return;
  const name = dice.pick(model.settled);
  const next = `${++model.made} renamed${path.extname(name)}`;
  say(`rename ${name} to ${next}`);
  Object.assign(model.cloud, renamed(take(model.cloud, name), name, next));
  model.settled[model.settled.indexOf(name)] = next;
  await scene.select(name);
  await scene.files.press('F2');
  await scene.files.press('Control+a');
  await scene.files.type(next);
  await scene.files.press('Enter');
  await scene.files.row(next).waitFor();
};

const move: Step = async ({ scene, model, dice, say }) => {
  const folders = model.settled.filter(name => model.cloud[name] === '');
  if (!folders.length) return;
  const folder = dice.pick(folders);
  const others = model.settled.filter(name => name !== folder);
  if (!others.length) return;
  const name = dice.pick(others);
  say(`move ${name} into ${folder}`);
  Object.assign(model.cloud, renamed(take(model.cloud, name), name, `${folder}/${name}`));
  model.settled.splice(model.settled.indexOf(name), 1);
  await scene.select(name);
  await scene.files.moveSelected(folder, 1);
};

const remove: Step = async ({ scene, model, dice, say }) => {
  if (!model.settled.length) return;
  const name = dice.pick(model.settled);
  say(`delete ${name}`);
  take(model.cloud, name);
  model.settled.splice(model.settled.indexOf(name), 1);
  await scene.select(name);
  await scene.files.deleteSelected(1);
};

const steerAll: Step = async ({ scene, model, dice, say }) => {
  const tab = dice.pick(['上传', '下载'] as const);
  const label = dice.pick(['全部暂停', '全部暂停', '全部开始', '全部开始', '重试失败项', '全部取消']);
  say(`${tab}: ${label}`);
  await scene.transfers.open(tab);
  const isPressed = await pressFirst(scene, label);
  if (isPressed && label === '全部取消')
    for (const name of tab === '上传' ? model.uploaded : model.downloaded) model.loose.add(name);
};

const steerOne: Step = async ({ scene, model, dice, say }) => {
  const tab = dice.pick(['上传', '下载'] as const);
  const label = dice.pick(['暂停任务', '恢复任务', '重试任务', '删除任务']);
  say(`${tab}: ${label}`);
  await scene.transfers.open(tab);
  const isPressed = await pressFirst(scene, label);
  // Which file it was, the next look at the list may tell differently.
  if (isPressed && label === '删除任务')
    for (const name of tab === '上传' ? model.uploaded : model.downloaded) model.loose.add(name);
};

const quit: Step = async ({ scene, say }) => {
  say('quit and start');
  await scene.quitClient();
  await scene.startClient();
};

/** The lists are kept so long after a change at the latest, in milliseconds. */
const noted = 8000;

const killClient: Step = async ({ scene, model, say }) => {
  say('kill the client and start it');
  for (const [name, time] of model.begun) if (performance.now() - time < noted) model.loose.add(name);
  await scene.killClient();
  await scene.startClient();
};

const killCloud: Step = async ({ scene, dice, say }) => {
  const seconds = dice.between(0, 5);
  say(`kill the cloud and start it after ${seconds} s`);
  await scene.killCloud();
  await wait(seconds * 1000);
  await scene.startCloud();
};

const cutLine: Step = async ({ scene, dice, say }) => {
  const seconds = dice.between(1, 5);
  say(`cut the line for ${seconds} s`);
  await scene.setFaults([{ match: {}, drop: true }]);
  await wait(seconds * 1000);
  await scene.slowWith();
};

const fillDisk: Step = async ({ scene, dice, say }) => {
  const name = dice.pick(['cloud', 'downloads']);
  const seconds = dice.between(1, 6);
  say(`fill the disk of ${name} for ${seconds} s`);
  const disk = scene.disks.get(name);
  if (!disk) return;
  disk.fill();
  await wait(seconds * 1000);
  disk.makeRoom();
};

const expire: Step = async ({ scene, dice, say }) => {
  const what = dice.pick(['links', 'grants']);
  say(`expire all ${what}`);
  await scene.cloud.control('POST', `expire-${what}`, {});
};

/** What the cloud does wrong until the next fault. */
const faults: Fault[] = [
  ...['DiskFileUpload', 'DiskFileBatchDownload', 'DiskDirCreate'].flatMap(name => withMatch({ name })),
  ...['/upload/', '/download/'].flatMap(path => [
    ...withMatch({ path }),
    { match: { path }, cutAfter: 100_000 },
    { match: { path }, bytesPerSecond: 20_000 },
    { match: { path }, stall: true, times: 3 } as const,
    { match: { path }, connections: 1 },
  ]),
  ...(['shifted', 'ignored'] as const).map(range => ({ match: { path: '/download/' }, range, times: 5 })),
  ...(['other', 'longer'] as const).map(content => ({ match: { path: '/download/' }, content, times: 5 })),
];

/** What can befall every request. */
function withMatch(match: Fault['match']): Fault[] {
  return [
    { match, delayMs: 1500 },
    { match, status: 502, times: 20 },
    { match, hang: true, times: 3 },
    { match, drop: true, times: 20 },
    { match, after: true, times: 10 },
  ];
}

const fault: Step = async ({ scene, dice, say }) => {
  const fault = dice.pick(faults);
  say(`fault ${JSON.stringify(fault)}`);
  await scene.slowWith(fault);
};

/** The more often one stands here, the more often it is done. */
export const steps: Step[] = [
  ...[upload, upload, upload, upload, uploadAgain],
  ...[download, download, download, download],
  ...[rename, move, remove],
  ...[steerAll, steerAll, steerOne, steerOne],
  ...[quit, killClient, killCloud, cutLine, fillDisk, expire],
  ...[fault, fault, fault, fault],
];

async function drop(scene: Scene, name: string): Promise<void> {
  await scene.showFiles();
  await dropFiles(scene.files.frame, [path.join(scene.sources, name)]);
  // It may be there in part.
  const dialog = scene.files.frame.getByRole('dialog');
  await wait(300);
  if (await dialog.isVisible()) await dialog.getByRole('button', { name: /替换|合并/ }).click();
}

/** Says whether there was one. */
async function pressFirst({ files }: Scene, label: string): Promise<boolean> {
  const button = files.frame
    .getByRole('button', { name: label, exact: true })
    .and(files.frame.locator(':enabled'));
  return button
    .first()
    .click({ timeout: 500 })
    .then(
      () => true,
      () => false,
    );
}
