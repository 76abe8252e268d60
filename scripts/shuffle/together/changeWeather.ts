import { setTimeout as wait } from 'node:timers/promises';
import type { CloudClient } from '../../../cloud/client/CloudClient';
import type { Fault } from '../../../cloud/control/Faults';
import type { Dice } from '../Dice';

/** So slow that people get in between. */
const pace: Fault = { match: { path: '/upload/' }, bytesPerSecond: 300_000 };

const places: Fault['match'][] = [
  ...Array(8).fill({ name: 'DiskFileUpload' }),
  ...['/upload/', '/upload/commit', '/upload/whole', '/upload/whole'].map(path => ({ path })),
  ...['DiskDirFileInfoList', 'DiskFileBatchDownload', 'DiskFileRename', 'DiskDirFileBatchMove'].map(name => ({
    name,
  })),
  ...['DiskDirFileBatchDeleteEx', 'SafeBoxMoveIn', 'ShareDirAllList'].map(name => ({ name })),
];

type Mishap = (delayMs: number) => Omit<Fault, 'match' | 'times'>;
const mishaps: Mishap[] = [
  () => ({ drop: true }),
  () => ({ after: true }),
  () => ({ retcode: 190044 }),
  () => ({ status: 502 }),
  delayMs => ({ after: true, delayMs }),
  delayMs => ({ anyway: true, delayMs }),
  delayMs => ({ anyway: true, delayMs }),
];

/** Answers when the last request that was held back has been carried out. */
export async function changeWeather(
  cloud: CloudClient,
  { dice, end, say }: { dice: Dice; end: number; say(step: string): void },
): Promise<number> {
  let heldUntil = 0;
  while (Date.now() < end) {
    const delayMs = dice.pick([2000, 10_000, 30_000, 45_000, 60_000]);
    const fault = { match: dice.pick(places), times: dice.between(1, 3), ...dice.pick(mishaps)(delayMs) };
    say(`fault ${JSON.stringify(fault)}`);
    await cloud.control('PUT', 'faults', [fault, pace]);
    await wait(Math.min(dice.between(3000, 15_000), end - Date.now()));
    if (fault.delayMs) heldUntil = Math.max(heldUntil, Date.now() + fault.delayMs);
  }
  await cloud.control('PUT', 'faults', []);
  return heldUntil;
}
