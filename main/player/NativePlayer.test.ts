import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, expect, test, vi } from 'vitest';
import { channels } from '../../bridge/channels';
import { makeConfig } from '../../common/config';
import type { PlayerAnswer, PlayVideoParams } from '../../common/playVideo';
import type { ShellPage } from '../../shell/types';
import { BridgeRegistry } from '../bridge/registry';
import { NativePlayer } from './NativePlayer';
import { registerPlayerHandlers } from './playerHandlers';
import { playerPlaceOf } from './playerPlace';

const folder = mkdtempSync(path.join(tmpdir(), 'harbel-player-'));
afterAll(() => {
  for (const made of [folder, path.dirname(place.address)]) rmSync(made, { recursive: true });
});

const links = [
  'https://elsewhere.localhost/film',
  'http://www.harbel.localhost/film',
  'https://notharbel.localhost/film',
  'https://www.harbel.localhost/film',
];

/** A player that behaves as it is told. */
const program = path.join(folder, 'player.mjs');
writeFileSync(
  program,
  `
import { connect } from 'node:net';
import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
const frame = (id, flag, data) => {
  const bytes = Buffer.alloc(17 + data.length);
  bytes.writeUInt32LE(bytes.length, 0);
  bytes.writeUInt32LE(0x1002, 4);
  bytes.writeUInt32LE(id, 8);
  bytes.writeUInt8(flag, 16);
  bytes.write(data, 17);
  return bytes;
};
const push = url => frame(9, 1, JSON.stringify({ cmd: 0x6002, data: { url } }));
const answers = {
  'answers': id => host.write(frame(id, 0, '{}')),
  'is mute': () => {},
  'declares a frame of 16 bytes': () => host.write(Buffer.of(16, 0, 0, 0)),
  'answers in three pieces': async id => {
    const bytes = frame(id, 0, '{}');
    for (const [from, to] of [[0, 3], [3, 18], [18]]) {
      host.write(bytes.subarray(from, to));
      await wait(50);
    }
  },
  'ends': () => process.exit(1),
  'ends films slowly': async (id, { data: film }) => {
    if (film) host.write(push(film.filename));
    else await wait(200);
    host.write(frame(id, 0, '{}'));
  },
  'opens links': id => {
    host.write(frame(id, 0, '{}'));
    setTimeout(() => ${JSON.stringify(links)}.forEach(url => host.write(push(url))), 50);
  },
};
const way = process.argv[2];
if (way === 'finds nothing that plays') process.exit(127);
if (way === 'never connects') await wait(60_000);
const host = connect(process.env.VD_PLAYER_SOCKET);
host.write(readFileSync(0));
host.on('data', bytes => {
  for (let rest = bytes; rest.length; rest = rest.subarray(rest.readUInt32LE(0)))
    answers[way](rest.readUInt32LE(8), JSON.parse(rest.subarray(17, rest.readUInt32LE(0))));
});
host.on('close', () => process.exit());
`,
);

const place = playerPlaceOf({ application: '', userData: folder, program });

function playerThat(way: string, patienceMs?: number) {
  const told = { way, patienceMs };
  const player = new NativePlayer({
    findPlace: () => ({ ...place, command: [...place.command, told.way] }),
    loginInfo: () => ({ uin: 0 }),
    get patienceMs() {
      return told.patienceMs;
    },
  });
  const registry = new BridgeRegistry();
  const browser = { open: vi.fn<(url: string) => void>() };
  registerPlayerHandlers({ registry, player, browser, config: makeConfig(0) });
  const pushed: unknown[] = [];
  const page = { destroyed: false, push: (_channel: string, event: unknown) => pushed.push(event) };
  const play = () =>
    registry.request(page as unknown as ShellPage, channels.player.play as string, [
      { filename: 'a film' },
    ]) as Promise<PlayerAnswer>;
  return { told, player, browser, pushed, play };
}

interface Case {
  way: string;
  error?: string;
  code: string;
  patienceMs?: number;
}

test.each<Case>([
  { way: 'never connects', error: 'IPC send timeout (queued)', code: 'player/silent', patienceMs: 100 },
  // It has to connect before.
  { way: 'is mute', error: 'IPC send timeout: frameId=1', code: 'player/silent', patienceMs: 5000 },
  { way: 'declares a frame of 16 bytes', code: 'player/ended' },
  { way: 'ends', code: 'player/ended' },
  { way: 'finds nothing that plays', error: 'Player process exited', code: 'player/missing' },
])(
  'a player that $way fails the play, and the next one is a new one',
  async ({ way, patienceMs, ...failure }) => {
    const { told, player, play } = playerThat(way, patienceMs);
    expect(await play()).toMatchObject({ success: false, ...failure });
    Object.assign(told, { way: 'answers in three pieces', patienceMs: undefined });
    expect(await play()).toEqual({ success: true });
    player.destroy();
  },
);

test('a player may only open the product’s own sites', async () => {
  const { player, browser, pushed, play } = playerThat('opens links');
  await play();
  await expect.poll(() => browser.open.mock.calls).toEqual([[links.at(-1)]]);
  player.destroy();
  await expect.poll(() => pushed).toEqual([{ type: 'idle' }]);
});

test('a film that waits for the end of another one is not shown when a third was asked for meanwhile', async () => {
  const { player } = playerThat('ends films slowly');
  const shown: string[] = [];
  player.urlWanted.on(film => shown.push(film));
  const play = (filename: string) => player.play({ filename } as PlayVideoParams);
  await play('first');
  await Promise.all([play('second'), play('third')]);
  expect(shown).toEqual(['first', 'third']);
  player.destroy();
});

test('nobody else gets what is meant for the player', async () => {
  const { player, play } = playerThat('answers');
  await player.prelaunch();
  const other = connect(place.address);
  other.write(randomUUID());
  expect(await text(other)).toBe('');
  expect(await play()).toEqual({ success: true });
  player.destroy();
});
