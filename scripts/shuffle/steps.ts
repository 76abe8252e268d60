import { hash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Fault } from '../../cloud/control/Faults';
import { dropFiles, openMainFolder } from '../../e2e/client';
import { numberedName } from '../../main/transfer/download/localFileName';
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
  /** What has gone up since, and what has come down. */
  uploaded: string[];
  downloaded: string[];
  /** Some of their files may be missing: they were canceled, or the client was killed before it had noted them. */
  loose: Set<string>;
  /** The numbers of things that may fail for good: somebody has taken away what they need. */
  doomed: Set<number>;
  /** Contents that were there and are no longer wanted. */
  replaced: Set<string>;
  /** Several tasks may be about one of their files. */
  doubled: Set<string>;
  /** When each was last asked for. */
  begun: Map<string, number>;
  /** Since when the client can write nothing down. */
  fullSince: number;
  /** So many things were made. */
  made: number;
}

export interface Round {
  scene: Scene;
  model: Model;
  dice: Dice;
  say: (step: string) => void;
}

/** Each thing, and all that lies in it, begins with a number of its own. */
export const numberOf = (name: string): number => Number.parseInt(name, 10);

/** Below the sources: files of the same names with other contents. */
const elsewhere = 'elsewhere';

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
  const names = model.uploaded.filter(name => existsSync(path.join(scene.sources, name)));
  if (!names.length) return;
  const name = dice.pick(names);
  say(`upload ${name} again`);
  model.doubled.add(name);
  await dropAgain(scene, name);
};

/** What has not gone up yet never will. */
const loseSource: Step = async ({ scene, model, dice, say }) => {
  const names = model.uploaded.filter(name => existsSync(path.join(scene.sources, name)));
  if (!names.length) return;
  const name = dice.pick(names);
  say(`delete the local ${name}`);
  model.doomed.add(numberOf(name));
  rmSync(path.join(scene.sources, name), { recursive: true });
};

/** Another content under a name that is there, which takes its place. */
const change: Step = async ({ scene, model, dice, say }) => {
  // Whoever moves it or brings it down at the same time may get either.
  const names = model.settled.filter(
    name => existsSync(path.join(scene.sources, name)) && !model.downloaded.includes(name),
  );
  if (!names.length) return;
  const top = dice.pick(names);
  const files = Object.entries(partOf(treeOfDisk(scene.sources), top)).filter(([, content]) => content);
  const [file] = dice.pick(files.toSorted());
  model.replaced.add(model.cloud[file]!);
  if (dice.below(2)) await uploadOther({ scene, model, dice, say }, top, file);
  say(`change ${file} and upload ${top}`);
  writeFileSync(path.join(scene.sources, file), randomBytes(dice.between(1, 200) * 1000));
  Object.assign(model.cloud, partOf(treeOfDisk(scene.sources), top));
  model.settled.splice(model.settled.indexOf(top), 1);
  model.uploaded.push(top);
  await dropAgain(scene, top);
  model.begun.set(top, performance.now());
};

/** From another folder, and so large that a newer choice overtakes it. */
async function uploadOther({ scene, model, dice, say }: Round, top: string, file: string): Promise<void> {
  say(`upload another ${file}`);
  const other = path.join(scene.sources, elsewhere, file);
  const content = randomBytes(dice.between(4, 12) * 1_000_000);
  mkdirSync(path.dirname(other), { recursive: true });
  writeFileSync(other, content);
  model.replaced.add(hash('sha1', content));
  model.doubled.add(top);
  await dropAgain(scene, path.join(elsewhere, top));
}

/** What is paused sends what it holds when it goes on. */
const editPaused: Step = async ({ scene, model, dice, say }) => {
  await scene.transfers.open('上传');
  await scene.transfers.pressIfThere('全部暂停');
  const names = await scene.transfers.pausedNames();
  const files = Object.keys(model.cloud).filter(
    file =>
      names.includes(path.basename(file)) &&
      !model.doubled.has(file.split('/')[0]!) &&
      existsSync(path.join(scene.sources, file)),
  );
  if (!files.length) return;
  const file = dice.pick(files.toSorted());
  say(`pause all uploads and edit ${file}`);
  const content = randomBytes(dice.between(1, 200) * 1000);
  writeFileSync(path.join(scene.sources, file), content);
  model.replaced.add(model.cloud[file]!);
  model.cloud[file] = hash('sha1', content);
};

export const download: Step = async ({ scene, model, dice, say }) => {
  // Of a folder that is there, what has changed since would come down under names of its own.
  const names = model.settled.filter(name => !model.downloaded.includes(name) && model.disk[name] !== '');
  if (!names.length) return;
  const name = dice.pick(names);
  say(`download ${name}`);
  const place = model.disk[name] ? numberedName(name, 1) : name;
  Object.assign(model.disk, renamed(partOf(model.cloud, name), name, place));
  model.downloaded.push(name, place);
  await scene.select(name);
  await scene.files.press('Control+d');
  await scene.files.frame.getByRole('dialog', { name: '下载到' }).waitFor();
  await scene.files.press('Enter');
  model.begun.set(place, performance.now());
};

const rename: Step = async ({ scene, model, dice, say }) => {
  // A file that hasn't come down yet may do so under either name.
  const names = model.settled.filter(name => model.cloud[name] === '' || !model.downloaded.includes(name));
  if (!names.length) return;
  const name = dice.pick(names);
  const next = `${numberOf(name)} renamed ${++model.made}${path.extname(name)}`;
  say(`rename ${name} to ${next}`);
  Object.assign(model.cloud, renamed(take(model.cloud, name), name, next));
  model.settled[model.settled.indexOf(name)] = next;
  if (model.downloaded.includes(name)) model.downloaded.push(next);
  await scene.select(name);
  await scene.files.renameSelected(next);
};

const move: Step = async ({ scene, model, dice, say }) => {
  // One that is still to be listed would bring down what was moved into it.
  const folders = model.settled.filter(name => model.cloud[name] === '' && !model.downloaded.includes(name));
  if (!folders.length) return;
  const folder = dice.pick(folders);
  const others = model.settled.filter(name => name !== folder);
  if (!others.length) return;
  const name = dice.pick(others);
  say(`move ${name} into ${folder}`);
  model.doomed.add(numberOf(name));
  Object.assign(model.cloud, renamed(take(model.cloud, name), name, `${folder}/${name}`));
  model.settled.splice(model.settled.indexOf(name), 1);
  await scene.select(name);
  await scene.files.moveSelected(folder, 1);
};

const remove: Step = async ({ scene, model, dice, say }) => {
  if (!model.settled.length) return;
  const name = dice.pick(model.settled);
  say(`delete ${name}`);
  model.doomed.add(numberOf(name));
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
  const isPressed = await scene.transfers.pressIfThere(label);
  if (isPressed && label === '全部取消')
    for (const name of tab === '上传' ? model.uploaded : model.downloaded) model.loose.add(name);
};

const steerOne: Step = async ({ scene, model, dice, say }) => {
  const tab = dice.pick(['上传', '下载'] as const);
  const label = dice.pick(['暂停任务', '恢复任务', '重试任务', '删除任务']);
  say(`${tab}: ${label}`);
  await scene.transfers.open(tab);
  const isPressed = await scene.transfers.pressIfThere(label);
  // Its own retry also sends what a newer upload has overtaken.
  if (isPressed && label === '重试任务') for (const name of model.doubled) model.loose.add(name);
  // Which file it was, the next look at the list may tell differently.
  if (isPressed && label === '删除任务')
    for (const name of tab === '上传' ? model.uploaded : model.downloaded) model.loose.add(name);
};

const reload: Step = async ({ scene, say }) => {
  say('reload the page');
  await scene.reloadPage();
};

const quit: Step = async ({ scene, model, say }) => {
  say('quit and start');
  forgetTasksSince(model, Math.min(performance.now() - taken, model.fullSince - noted));
  await scene.quitClient();
  await start(scene, model);
};

const signOut: Step = async ({ scene, model, say }) => {
  say('sign out and in');
  forgetTasksSince(model, Math.min(performance.now() - taken, model.fullSince - noted));
  makeRoomForClient(scene, model);
  await scene.signOutAndIn();
};

const killClient: Step = async ({ scene, model, say }) => {
  say('kill the client and start it');
  forgetTasksSince(model, Math.min(performance.now(), model.fullSince) - noted);
  await scene.machine.killClient();
  await start(scene, model);
};

/** In milliseconds: a client that ends sooner after a drop may forget it, since it compares it with the cloud first. */
export const taken = 2000;
/** The lists are kept so long after a change at the latest, in milliseconds. */
const noted = 8000;

function forgetTasksSince(model: Model, since: number): void {
  for (const [name, time] of model.begun) if (time > since) model.loose.add(name);
}

async function start(scene: Scene, model: Model): Promise<void> {
  // Its browser writes down there how it can be reached.
  makeRoomForClient(scene, model);
  await scene.startClient();
}

function makeRoomForClient(scene: Scene, model: Model): void {
  scene.disks.get('client')?.makeRoom();
  model.fullSince = Number.POSITIVE_INFINITY;
}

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

const fillDisk: Step = async ({ scene, model, dice, say }) => {
  const name = dice.pick(['client', 'downloads']);
  say(`fill the disk of ${name}`);
  scene.disks.get(name)?.fill();
  if (name === 'client') model.fullSince = Math.min(model.fullSince, performance.now());
};

const makeRoom: Step = async ({ scene, model, say }) => {
  say('make room on all disks');
  scene.makeRoom();
  model.fullSince = Number.POSITIVE_INFINITY;
};

/** Not for longer: nobody could rename or delete anything meanwhile. */
const fillCloud: Step = async ({ scene, dice, say }) => {
  const seconds = dice.between(1, 6);
  say(`fill the disk of the cloud for ${seconds} s`);
  scene.disks.get('cloud')?.fill();
  await wait(seconds * 1000);
  scene.disks.get('cloud')?.makeRoom();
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
  ...[upload, upload, upload, upload, uploadAgain, change, change, loseSource],
  ...[editPaused, editPaused],
  ...[download, download, download, download],
  ...[rename, move, remove],
  ...[steerAll, steerAll, steerOne, steerOne],
  ...[reload, quit, signOut, killClient, killCloud, cutLine, fillCloud, fillDisk, fillDisk, makeRoom, expire],
  ...[fault, fault, fault, fault],
];

async function drop(scene: Scene, name: string): Promise<void> {
  await openMainFolder(scene.files.frame);
  await dropFiles(scene.files.frame, [path.join(scene.sources, name)]);
}

/** What is there already is merged and replaced. */
async function dropAgain(scene: Scene, name: string): Promise<void> {
  await drop(scene, name);
  // Nobody is asked as long as nothing of it has come. A question that comes later is answered in the end.
  await scene.merge.click({ timeout: 5000 }).catch(() => {});
}
