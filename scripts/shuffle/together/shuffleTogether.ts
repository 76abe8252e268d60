import { writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { channels } from '../../../bridge/channels';
import type { CloudClient } from '../../../cloud/client/CloudClient';
import { GroupClient } from '../../../cloud/client/GroupClient';
import { SafeBoxClient } from '../../../cloud/client/SafeBoxClient';
import type { NodeChange } from '../../../cloud/store/NodeHistory';
import { invoke } from '../../../e2e/bridge';
import { CloudFiles } from '../../../e2e/CloudFiles';
import { demoAccount } from '../../../e2e/client';
import { Machine } from '../../../e2e/machine';
import { Dice } from '../Dice';
import { keepClient } from '../keepClient';
import { Contents } from './Contents';
import { changeWeather } from './changeWeather';
import { doublesIn, lossesIn, missingIn, partedIn, stuckIn, type Told, timeOf } from './findings';
import { Person } from './Person';

const otherAccount = 700002;
/** In milliseconds. */
const roundTime = 100_000;
/** By then each client has seen that all is well again, and has sent what it had. */
const longestWait = 90_000;

interface Team {
  cloud: CloudClient;
  machines: Machine[];
  people: Person[];
  texts: Map<string, string>;
}

interface Chances {
  seed: number;
  minutes: number;
  /** Two accounts, in the folder of a share group. */
  inGroup: boolean;
}

/** Two people work in one folder, each with a client of their own, while requests get lost or come late. */
export async function shuffleTogether({ seed: first, minutes, inGroup }: Chances): Promise<void> {
  const machine = await Machine.start();
  const machines = [machine, await Machine.start({ cloud: machine.cloud })];
  const cloud = machine.cloudClient();
  const drive = await CloudFiles.of(cloud);
  let steps: string[] = [];
  const say = (step: string) => steps.push(`${timeOf(Date.now())}  ${step}`);
  const dice = new Dice(first);
  const name = inGroup ? '编辑部' : undefined;
  const texts = new Map<string, string>();
  const people = machines.map((machine, at) => {
    const account = inGroup && at ? otherAccount : demoAccount;
    return new Person('ab'[at]!, {
      machine,
      account,
      group: name,
      dice: new Dice(2 * first + at),
      texts,
      say,
    });
  });
  const team = { cloud, machines, people, texts };
  const end = Date.now() + minutes * 60_000;
  const stop = async () => {
    for (const machine of machines.toReversed()) await machine.stop();
  };
  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.once(signal, () => void stop().finally(() => process.exit()));
  try {
    await drive.clear();
    await new SafeBoxClient(cloud).setUp('open sesame');
    const group = name ? await makeGroup(cloud, name) : undefined;
    for (const person of people) await person.signIn();
    for (let seed = first; Date.now() < end; seed++) {
      steps = [];
      await drive.clear();
      await group?.clear();
      for (const person of people) await person.beginRound(seed);
      const found = await playRound(team, dice, say);
      console.log(`\n— seed ${seed}`);
      for (const finding of found) console.log(`FOUND     ${finding}`);
      if (found.length) {
        process.exitCode = 1;
        console.log(`FOUND     The logs of a and b lie in ${await keepTraces(team, seed, steps)}`);
      }
      console.log(steps.join('\n'));
    }
  } finally {
    await stop();
  }
}

async function playRound(
  { cloud, people, texts }: Team,
  dice: Dice,
  say: (step: string) => void,
): Promise<string[]> {
  const begun = Date.now();
  const end = begun + roundTime;
  await historyOf(cloud);
  const act = async (person: Person) => {
    while (Date.now() < end) await person.act();
  };
  const [heldUntil] = await Promise.all([changeWeather(cloud, { dice, end, say }), ...people.map(act)]);
  say('all is well again, and all uploads go on');
  await Promise.all(people.map(person => person.tryTo(() => person.startUploads())));
  await wait(Math.max(0, heldUntil - Date.now()));
  const latest = Date.now() + longestWait;
  for (let before = -1; ; ) {
    await Promise.all(people.map(person => person.tryTo(() => person.startUploads())));
    await wait(5000);
    const told = await Promise.all(people.map(tellsOf));
    const changes = (await historyOf(cloud)).filter(({ time }) => time >= begun);
    const contents = new Contents(changes);
    const found = [
      ...lossesIn(contents, people, texts),
      ...people.flatMap((person, at) => missingIn(contents, person, told[at]!, texts)),
      ...people.flatMap((person, at) => stuckIn(person, told[at]!)),
      ...doublesIn(contents, people, texts),
      ...partedIn(contents, people, texts),
    ];
    const isCalm = changes.length === before;
    before = changes.length;
    if ((found.length || !isCalm) && Date.now() < latest) continue;
    for (const [at, { rows, copies }] of told.entries())
      for (const text of [...rows, ...copies]) say(`${people[at]!.name} reads: ${text}`);
    const replaced = contents.all.filter(({ next }) => next).length;
    say(`${contents.all.filter(({ until }) => !until).length} texts are there, ${replaced} were replaced`);
    return found;
  }
}

/** Of all accounts, and empty. */
async function makeGroup(cloud: CloudClient, name: string): Promise<GroupClient> {
  const group = await cloud.control('POST', 'group', { uid: demoAccount, name, path: '/' });
  return new GroupClient(cloud, (group as { dir_key: string }).dir_key, demoAccount);
}

const historyOf = async (cloud: CloudClient) => (await cloud.control('GET', 'history')) as NodeChange[];

async function tellsOf(person: Person): Promise<Told> {
  const rows = await person.unfinished();
  const copies = await invoke(person.page, channels.nativeOpen.listRetainedCopies);
  return { rows, copies: copies.map(({ fileName }) => fileName) };
}

/** For whoever looks for the cause. Answers their folder. */
async function keepTraces({ cloud, machines, people }: Team, seed: number, steps: string[]): Promise<string> {
  const folder = path.join(tmpdir(), `shuffle-${seed}`);
  for (const [at, { name, page }] of people.entries()) {
    await keepClient(machines[at]!, page, path.join(folder, name));
  }
  writeFileSync(path.join(folder, 'steps.log'), steps.join('\n'));
  for (const name of ['history', 'log'])
    writeFileSync(
      path.join(folder, `cloud-${name}.json`),
      JSON.stringify(await cloud.control('GET', name), null, 1),
    );
  return folder;
}
