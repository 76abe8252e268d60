// Two machines of one account write in the same notes at random, while saves are refused, their answers get lost, and
// some are carried out when the client has long given up. Sees that no word gets lost or comes twice:
//   npm run shuffle:notes -- --seed=N --minutes=M
// Needs a built client (npm run build).
import { setTimeout as wait } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { NoteClient } from '../cloud/client/NoteClient';
import type { Fault } from '../cloud/control/Faults';
import { demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { Dice } from './shuffle/Dice';
import { NoteWriter } from './shuffle/NoteWriter';
import { noteFindings } from './shuffle/noteFindings';

const { values } = parseArgs({
  options: { seed: { type: 'string', default: '1' }, minutes: { type: 'string', default: '10' } },
});
const seed = Number(values.seed);
/** In milliseconds: by then all that was held back has come, and the clients have looked what it has done. */
const longestWait = 180_000;

const say = (step: string) => console.log(`${new Date().toLocaleTimeString()}  ${step}`);

const weathers: ((dice: Dice) => Omit<Fault, 'match'> | undefined)[] = [
  () => undefined,
  () => ({ retcode: 190044 }),
  () => ({ drop: true }),
  () => ({ after: true }),
  dice => ({ after: true, delayMs: dice.below(30_000) }),
  dice => ({ anyway: true, delayMs: dice.below(30_000) }),
];

async function changeWeather(notes: NoteClient, dice: Dice, end: number): Promise<void> {
  while (Date.now() < end) {
    const weather = dice.pick(weathers)(dice);
    say(weather ? `saves meet ${JSON.stringify(weather)}` : 'all goes well');
    const faults = weather && ['NoteAdd', 'NoteModify'].map(name => ({ match: { name }, ...weather }));
    await notes.user.control('PUT', 'faults', faults ?? []);
    await wait(dice.between(5000, 30_000));
  }
  await notes.user.control('PUT', 'faults', []);
}

async function write(writer: NoteWriter, end: number): Promise<void> {
  while (Date.now() < end) await writer.act();
}

const machine = await Machine.start();
const otherMachine = await Machine.start({ cloud: machine.cloud });
try {
  const user = machine.cloudClient();
  await user.signIn(demoAccount);
  const notes = new NoteClient(user);
  await notes.remove(...(await notes.list()).map(({ note_id }) => note_id));
  await notes.add('<p>rich</p>', { title: 'rich' });
  await notes.add('plain', { title: 'plain', isMarkdown: true });
  const writers = [machine, otherMachine].map(
    (on, index) =>
      new NoteWriter('ab'[index]!, on, new Dice(2 * seed + index), step => say(`${'ab'[index]} ${step}`)),
  );
  for (const writer of writers) await writer.signIn();
  const end = Date.now() + Number(values.minutes) * 60_000;
  await Promise.all([
    ...writers.map(writer => write(writer, end)),
    changeWeather(notes, new Dice(seed), end),
  ]);
  say('all is well again');
  const latest = Date.now() + longestWait;
  let found = await noteFindings(notes, writers);
  while (found.length && Date.now() < latest) {
    await wait(1000);
    found = await noteFindings(notes, writers);
  }
  for (const finding of found) console.log(`FOUND     ${finding}`);
  say(`${writers.flatMap(({ words }) => [...words]).length} words in ${(await notes.list()).length} notes`);
  if (found.length) process.exitCode = 1;
} finally {
  await otherMachine.stop();
  await machine.stop();
}
