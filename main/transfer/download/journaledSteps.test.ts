import { hash, randomBytes } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { blockDone, checkpointHeader, checkpointTable, HashThreads, recordBytes } from '../../../engine';
import { Monitor } from '../../monitor/Monitor';
import { AppStorageDatabase } from '../../storage/AppStorageDatabase';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import { checkpointPaths } from './checkpointFiles';
import { DestinationCleanups } from './DestinationCleanups';
import { DownloadTargets } from './DownloadTargets';
import { DownloadVerifier } from './DownloadVerifier';
import { openDownloadTargetJournal } from './openDownloadTargetJournal';
import { planDownload } from './planDownload';
import { prepareTarget } from './prepareTarget';
import { ReplacedOriginals } from './ReplacedOriginals';
import { removeArchives } from './removeArchives';
import { SavedFileCheck } from './SavedFileCheck';

/** The machine loses its power after so many steps that change something; from then on nothing is written. */
const power = vi.hoisted(() => ({
  steps: Infinity,
  /** A simple drive has none, doesn't tell when something was made, and numbers folders as they are asked for. */
  hasLinks: true,
  spend() {
    if (this.steps-- <= 0) throw new Error('no power');
  },
}));

function drawPower<Room extends object>(room: Room, names: (keyof Room & string)[]): Room {
  const drawing = names.map(name => [
    name,
    (...given: unknown[]) => {
      power.spend();
      if (name === 'linkSync' && !power.hasLinks)
        throw Object.assign(new Error('no links'), { code: 'EPERM' });
      return (room[name] as (...given: unknown[]) => unknown)(...given);
    },
  ]);
  return { ...room, ...Object.fromEntries(drawing) };
}

vi.mock('node:fs', async original => {
  const room = await original<typeof import('node:fs')>();
  let lastNumber = 0n;
  const lstatSync = (...given: Parameters<typeof room.lstatSync>) => {
    const found = room.lstatSync(...given);
    if (!found || power.hasLinks) return found;
    return Object.assign(found, { birthtimeNs: 0n }, found.isDirectory() && { ino: ++lastNumber });
  };
  const drawing = drawPower(room, ['linkSync', 'mkdtempSync', 'renameSync', 'rmdirSync', 'unlinkSync']);
  return { ...drawing, lstatSync };
});

vi.mock('node:fs/promises', async original => {
  const room = await original<typeof import('node:fs/promises')>();
  const open: typeof room.open = async (file, flags, mode) => {
    if (typeof flags === 'number' && flags & room.constants.O_CREAT) power.spend();
    const handle = await room.open(file, flags, mode);
    const write = handle.write.bind(handle) as (...given: unknown[]) => unknown;
    const drawing = (...given: unknown[]) => {
      power.spend();
      return write(...given);
    };
    return Object.assign(handle, { write: drawing });
  };
  return { ...drawPower(room, ['unlink']), open };
});

const blockSize = 1024 * 1024;
const content = randomBytes(2.5 * blockSize);
const name = 'a.bin';
const threads = new HashThreads();
afterAll(() => threads.end());

class Machine {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'harbel-steps-'));
  readonly target = path.join(this.folder, name);
  readonly storage = new AppStorageDatabase(':memory:');

  constructor() {
    const { storage } = this;
    const [write, writeInTurn] = [storage.writeBatch.bind(storage), storage.writeInTurn.bind(storage)];
    storage.writeBatch = changes => {
      power.spend();
      write(changes);
    };
    storage.writeInTurn = changes => {
      power.spend();
      return writeInTurn(changes);
    };
  }

  /** The engine was ended when it had so many blocks. */
  leaveCheckpoint(blocks: number): void {
    const table = checkpointTable(content.length, blockSize);
    for (let block = 0; block < blocks; block++) table.writeUInt32LE(blockDone, block * recordBytes + 8);
    const files = [content, table, checkpointHeader(content.length, blockSize)];
    for (const [at, file] of checkpointPaths(this.folder, name).entries()) writeFileSync(file, files[at]!);
  }

  /** A start of the client with the same download. */
  async run(): Promise<TransferEngineEvent | 'loads'> {
    const cleanups = new DestinationCleanups();
    const { record } = planDownload(
      {
        taskId: 'one',
        savePath: this.folder,
        allowOverwrite: false,
        callback: () => {},
        journal: openDownloadTargetJournal({ uid: '7', storage: this.storage }, 'one'),
        downloadInfo: {
          filename: name,
          fileSize: content.length,
          fileSha1: hash('sha1', content),
          blockSize,
          downloadUrl: '',
          downloadIp: '',
          speedLimit: 0,
          highPrority: 2,
          channelCount: 4,
          cookie: '',
        },
      },
      'one',
      {
        uin: 7,
        existing: undefined,
        cleanups,
        targets: new DownloadTargets({ recordsAt: () => [], cleanups }),
      },
    );
    const preparation = await prepareTarget(record, () => true);
    if (preparation?.next !== 'verify') return 'loads';
    return new Promise(resolve => {
      const verifier = new DownloadVerifier({
        hashThreads: threads,
        fileCheck: new SavedFileCheck(threads),
        originals: new ReplacedOriginals(async () => {}),
        monitor: new Monitor(),
        stopNativeTask: () => {},
        finish: (_, event) => resolve(event),
      });
      void verifier.verify(record);
    });
  }

  /** Without the empty folders that a cut may leave. */
  files(): string[] {
    return readdirSync(this.folder).filter(entry => {
      const place = path.join(this.folder, entry);
      return !statSync(place).isDirectory() || readdirSync(place).length > 0;
    });
  }

  end(): void {
    this.storage.close();
    rmSync(this.folder, { recursive: true });
  }
}

beforeEach(() => Object.assign(power, { steps: Infinity, hasLinks: true }));

const ways = [
  { does: 'links a whole checkpoint to its target', blocks: 3, hasLinks: true, atLeast: 10 },
  { does: 'copies a whole checkpoint where there are no links', blocks: 3, hasLinks: false, atLeast: 15 },
  { does: 'sets a checkpoint without blocks aside', blocks: 0, hasLinks: true, atLeast: 6 },
];

/** Answers how many steps there are. */
async function cutAfterEach(
  { blocks, hasLinks }: (typeof ways)[number],
  check: (machine: Machine, steps: number) => Promise<void>,
): Promise<number> {
  power.hasLinks = hasLinks;
  for (let steps = 0; ; steps++) {
    const machine = new Machine();
    await machine.run();
    machine.leaveCheckpoint(blocks);
    power.steps = steps;
    await machine.run().catch(() => {});
    const isCut = power.steps < 0;
    power.steps = Infinity;
    await check(machine, steps);
    machine.end();
    if (!isCut) return steps;
  }
}

test.for(ways)('a machine that $does may lose its power after each step', async way => {
  const count = await cutAfterEach(way, async (machine, steps) => {
    const outcome = await machine.run();
    if (way.blocks) {
      expect(outcome, `after ${steps} steps`).toMatchObject({ type: 'done' });
      expect(machine.files()).toEqual([name]);
      expect(readFileSync(machine.target).equals(content)).toBe(true);
    } else {
      expect(outcome).toBe('loads');
      expect(machine.files()).toEqual([expect.stringMatching(/^\.harbel-download-checkpoint-/)]);
      await removeArchives({ targetPath: machine.target });
      expect(machine.files()).toEqual([]);
    }
  });
  expect(count).toBeGreaterThanOrEqual(way.atLeast);
});

test.for(ways)('a file that comes to the place of one that $does stays as it is', async way => {
  await cutAfterEach(way, async machine => {
    rmSync(machine.target, { force: true });
    writeFileSync(machine.target, 'mine');
    const { ino } = statSync(machine.target);
    for (let attempt = 0; attempt < 2; attempt++) await machine.run().catch(() => {});
    expect(readFileSync(machine.target, 'utf8')).toBe('mine');
    expect(statSync(machine.target).ino).toBe(ino);
  });
});

test.for([
  { has: 'made its data file', sizes: [0] },
  { has: 'written the header, too', sizes: [0, undefined, 20] },
  { has: 'made an empty table, too', sizes: [0, 0, 20] },
])('a download begins anew when the engine had only $has', async ({ sizes }) => {
  const machine = new Machine();
  await machine.run();
  for (const [at, file] of checkpointPaths(machine.folder, name).entries())
    if (sizes[at] !== undefined) writeFileSync(file, Buffer.alloc(sizes[at]));
  expect(await machine.run()).toBe('loads');
  expect(machine.files()).toEqual([]);
  machine.end();
});
