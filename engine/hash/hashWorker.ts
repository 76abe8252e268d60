import { createHash, type Hash } from 'node:crypto';
import { closeSync, constants, fstatSync, openSync, readSync, statSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { Batch } from '../Batch';
import type { FileClock, FileVersion, HashOrder, HashReport, ReadFile } from './messages';
import { readBack } from './readBack';

interface Run {
  id: number;
  fd: number;
  /** The caller's own descriptor stays open. */
  borrowed: boolean;
  blockSize: number;
  size: number;
  /** Before anything of it was read. */
  version: FileVersion;
  hash: Hash;
  hashed: number;
  /** How far the file may be read: it is still being written. */
  there: number;
  shas: string[];
  toldAt: number;
}

const progressEveryMs = 100;

/** Files take turns: of each, so much is read at once. */
const piece = Buffer.allocUnsafeSlow(512 * 1024);
const host = parentPort!;
const runs: Run[] = [];
let working = false;
let clock: FileClock;

const isReady = ({ hashed, there }: Run) => hashed < there;

const reports = new Batch<HashReport>((all, handedOver) => host.postMessage(all, handedOver));
const tell = (report: HashReport, handedOver?: ArrayBuffer) => reports.add(report, handedOver);

host.on('message', (orders: HashOrder[]) => {
  for (const order of orders)
    if ('clock' in order) clock = order.clock;
    else if ('stop' in order) stop(order.stop);
    else
      try {
        clock.set([order.id, Date.now()]);
        if ('readBack' in order)
          tell({ id: order.id, state: 'readBack', content: readBack(order.readBack, piece) });
        else if ('read' in order) {
          const whole = read(order);
          tell({ id: order.id, state: 'read', read: whole }, whole.bytes.buffer);
        } else if ('file' in order) begin(order);
        else grow(order);
      } catch (error) {
        fail(order.id, error);
      }
  clock.fill(0);
});

function stop(id: number): void {
  const at = runs.findIndex(run => run.id === id);
  if (at >= 0) end(runs.splice(at, 1)[0]!);
  tell({ id, state: 'stopped' });
}

function begin({ id, file, blockSize, there = Infinity }: Extract<HashOrder, { blockSize: number }>): void {
  const borrowed = typeof file === 'number';
  // Opening a pipe would wait for its other end, and every file of this thread with it.
  if (!(borrowed ? fstatSync(file) : statSync(file)).isFile()) throw new Error('Not a regular file');
  const fd = borrowed ? file : openSync(file, 'r');
  const { size, mtimeNs, ctimeNs, birthtimeNs } = fstatSync(fd, { bigint: true });
  runs.push({
    id,
    fd,
    borrowed,
    blockSize,
    size: Number(size),
    version: { size, mtimeNs, ctimeNs, birthtimeNs },
    hash: createHash('sha1'),
    hashed: 0,
    there,
    shas: [],
    toldAt: Date.now(),
  });
  goOn();
}

function read({ read: file, size: expected }: Extract<HashOrder, { read: string }>): ReadFile {
  const fd = openSync(file, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const { ino, size, mtimeMs } = fstatSync(fd);
    const bytes = new Uint8Array(size === expected ? size : 0);
    return { ino, size, mtimeMs, bytes: bytes.subarray(0, readSync(fd, bytes, 0, bytes.length, 0)) };
  } finally {
    closeSync(fd);
  }
}

function grow({ id, there }: { id: number; there: number }): void {
  const run = runs.find(run => run.id === id);
  if (run) run.there = there;
  goOn();
}

function goOn(): void {
  if (!working) setImmediate(takeTurn);
  working = true;
}

function takeTurn(): void {
  const at = runs.findIndex(isReady);
  working = at >= 0;
  if (!working) return;
  const [run] = runs.splice(at, 1) as [Run];
  clock.set([run.id, Date.now()]);
  try {
    if (hashPiece(run)) runs.push(run);
    else {
      end(run);
      tell({ id: run.id, state: 'done', shas: run.shas, size: run.hashed, version: run.version });
    }
  } catch (error) {
    end(run);
    fail(run.id, error);
  }
  clock.fill(0);
  // Orders are heard between two turns.
  setImmediate(takeTurn);
}

/** Whether there may be more. */
function hashPiece(run: Run): boolean {
  const toBlockEnd = run.blockSize - (run.hashed % run.blockSize);
  const most = Math.min(piece.length, toBlockEnd, run.there - run.hashed);
  const length = readSync(run.fd, piece, 0, most, run.hashed);
  run.hashed += length;
  run.hash.update(piece.subarray(0, length));
  const rest = run.hashed % run.blockSize;
  if (length > 0 ? rest === 0 : rest > 0 || run.hashed === 0) run.shas.push(run.hash.copy().digest('hex'));
  if (length > 0 && Date.now() - run.toldAt >= progressEveryMs) {
    run.toldAt = Date.now();
    tell({ id: run.id, state: 'running', hashed: run.hashed, size: run.size });
  }
  return length > 0;
}

function end(run: Run): void {
  if (!run.borrowed) closeSync(run.fd);
}

function fail(id: number, error: unknown): void {
  const { code, message } = error as NodeJS.ErrnoException;
  tell({ id, state: 'failed', code, message });
}
