import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import Database from 'better-sqlite3';
import { giveUpAfter } from '../../common/limit';
import { Signal } from '../signal';
import type { ShellLog } from '../types';

const socketName = 'socket';
/** So long a launch waits for the client before it, which may start, end or stand still on a slow machine. */
const patienceMs = 60_000;

/**
 * One running client for each data folder. A file lock of the system decides, because it ends with its process and
 * two launches at the same moment can't both get it; a socket carries the arguments of later launches.
 */
export class InstanceLock {
  readonly secondLaunch = new Signal<[args: string[]]>();
  private readonly addressFile: string;
  private held?: { lock: Database.Database; door?: { server: Server; socketFolder: string } };

  constructor(
    private readonly folder: string,
    private readonly log: ShellLog,
  ) {
    this.addressFile = path.join(folder, 'instance-socket');
  }

  /** False when another client holds the lock; it has then got the arguments. Later launches wait for `listen`. */
  async take(args: string[]): Promise<boolean> {
    mkdirSync(this.folder, { recursive: true });
    let isOver = false;
    const stopLimit = giveUpAfter(patienceMs, () => {
      isOver = true;
    });
    // The holder may have started a moment ago and not listen yet, or be about to end.
    for (; !isOver; await sleep(100)) {
      const lock = this.lockFile();
      if (lock) this.held = { lock };
      if (lock || (await this.tell(args))) break;
    }
    stopLimit();
    return this.held !== undefined;
  }

  async listen(): Promise<void> {
    try {
      const door = await this.openDoor();
      if (this.held) this.held.door = door;
    } catch (error) {
      this.log.error('[shell] later launches go unheard:', error);
    }
  }

  /** Later launches wait until this client has ended: it can do nothing for them any more. */
  stopListening(): void {
    this.held?.door?.server.close();
  }

  release(): void {
    if (!this.held) return;
    const { lock, door } = this.held;
    this.held = undefined;
    door?.server.close();
    if (door) rmSync(door.socketFolder, { recursive: true, force: true });
    lock.close();
  }

  private async openDoor(): Promise<{ server: Server; socketFolder: string }> {
    this.forgetLastSocket();
    // A folder with a short path that only this user can enter: socket paths end at 107 bytes.
    const socketFolder = mkdtempSync(path.join(tmpdir(), 'harbel-'));
    const socket = path.join(socketFolder, socketName);
    const server = createServer({ allowHalfOpen: true }, connection => {
      let text = '';
      connection.setEncoding('utf8');
      connection.on('data', data => (text += data));
      connection.on('error', () => {});
      connection.on('end', () => {
        const args = readArguments(text);
        connection.end(args ? 'taken' : '');
        if (args) this.secondLaunch.emit(args);
      });
    });
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(socket, resolve));
    chmodSync(socket, 0o600);
    writeFileSync(this.addressFile, socket, { mode: 0o600 });
    return { server, socketFolder };
  }

  /** A killed client leaves its socket behind. */
  private forgetLastSocket(): void {
    try {
      const socket = readFileSync(this.addressFile, 'utf8');
      rmSync(socket);
      rmdirSync(path.dirname(socket));
    } catch {
      // There is none.
    }
    // It may belong to another user, who once started the client here.
    rmSync(this.addressFile, { recursive: true, force: true });
  }

  private lockFile(mayReplace = true): Database.Database | null {
    const file = path.join(this.folder, 'instance-lock');
    let lock: Database.Database | undefined;
    try {
      lock = new Database(file, { timeout: 0 });
      // Else the lock needs room on the disk.
      lock.pragma('journal_mode = MEMORY');
      lock.pragma('locking_mode = EXCLUSIVE');
      lock.exec('BEGIN EXCLUSIVE');
      return lock;
    } catch (error) {
      lock?.close();
      const { code = '' } = error as { code?: string };
      if (code.startsWith('SQLITE_BUSY')) return null;
      if (!mayReplace) throw error;
      // Damaged, or not ours to open: no client of this user holds it.
      rmSync(file, { recursive: true, force: true });
      return this.lockFile(false);
    }
  }

  private tell(args: string[]): Promise<boolean> {
    return new Promise(resolve => {
      let answer = '';
      try {
        const socket = connect(readFileSync(this.addressFile, 'utf8'));
        // Whoever takes the connection reads the arguments in the end: given again, they would count twice.
        const stopLimit = giveUpAfter(patienceMs, () => socket.destroy());
        socket.on('data', data => (answer += data));
        socket.on('error', () => {});
        socket.on('close', () => {
          stopLimit();
          resolve(answer === 'taken');
        });
        socket.end(JSON.stringify(args));
      } catch {
        resolve(false);
      }
    });
  }
}

/** Nothing when the launch was killed on the way. */
function readArguments(text: string): string[] | undefined {
  try {
    const args: unknown = JSON.parse(text);
    return Array.isArray(args) && args.every(arg => typeof arg === 'string') ? args : undefined;
  } catch {
    return undefined;
  }
}
