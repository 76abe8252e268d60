import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type Server, type Socket } from 'node:net';
import path from 'node:path';
import { pipeline } from 'node:stream';
import { giveUpAfter } from '../../common/limit';
import { Signal } from '../../shell/signal';
import { createMainLogger } from '../log/logger';
import { beginsWith } from './beginsWith';
import {
  encodePlayerFrame,
  nothingPlays,
  PlayerCommand,
  type PlayerFrame,
  PlayerFrameFlag,
  PlayerFrameType,
} from './IPCProtocol';
import { IPCStream } from './IPCStream';
import { makeSocketFolder } from './makeSocketFolder';
import { PlayerFailure } from './PlayerFailure';
import { type PlayerLoginInfo, servePlayerLogin } from './playerLogin';
import type { PlayerPlace } from './playerPlace';

const log = createMainLogger('PlayerManager');

/** In milliseconds, for a program whose connection has ended. */
const exitPatience = 10_000;

export interface IPCServiceNeeds {
  place: PlayerPlace;
  loginInfo(): PlayerLoginInfo;
  /** How long the player may be silent. */
  patienceMs: number;
}

interface Awaited {
  frame: Buffer;
  resolve(answer: string): void;
  reject(failure: Error): void;
  stopLimit?(): void;
}

/** One run of the player program, and the talk with it: when either ends, both do. */
export class IPCService {
  /** Tells whether that was in order: the film was over, or nobody wants it any more. */
  readonly closed = new Signal<[isInOrder: boolean]>();
  readonly urlWanted = new Signal<[url: string]>();
  private readonly servers: Server[] = [];
  private player?: ChildProcess;
  /** A password that only the player program is told. It shows by it that the connection is its own. */
  private readonly word = randomUUID();
  private socket?: Socket;
  private readonly awaited = new Map<number, Awaited>();
  private lastId = 0;
  private failure?: Error;

  constructor(private readonly needs: IPCServiceNeeds) {}

  /** The program connects when it is ready. Until then requests wait. */
  async open(): Promise<void> {
    const { place, loginInfo } = this.needs;
    const { address, loginAddress } = place;
    try {
      log.info('[IPCService] opening socket server at:', address);
      if (process.platform !== 'win32') makeSocketFolder(address);
      const server = createServer(socket => void this.welcome(socket));
      server.on('error', error => this.close(error));
      this.servers.push(server.listen(address));
      await once(server, 'listening');
      if (loginAddress) this.servers.push(servePlayerLogin(loginAddress, this.word, loginInfo));
      this.start(place);
    } catch (error) {
      this.close(error as Error);
      throw error;
    }
  }

  /** Resolves with the answer's text. */
  send(cmd: number, data: unknown): Promise<string> {
    if (this.failure) return Promise.reject(this.failure);
    this.lastId = (this.lastId + 1) >>> 0;
    const id = this.lastId;
    const frame = encodePlayerFrame({
      id,
      type: PlayerFrameType.VIDEO_PLAY,
      flag: PlayerFrameFlag.REQUEST,
      data: JSON.stringify({ cmd, data }),
    });
    return new Promise((resolve, reject) => {
      const awaited: Awaited = { frame, resolve, reject };
      this.awaited.set(id, awaited);
      this.dispatch(id, awaited);
    });
  }

  /** Ends the program and all that waits for it. */
  close(failure: Error, isInOrder = false): void {
    if (this.failure) return;
    this.failure = failure;
    for (const server of this.servers) server.close();
    this.player?.kill();
    for (const { stopLimit, reject } of this.awaited.values()) {
      stopLimit?.();
      reject(failure);
    }
    this.awaited.clear();
    this.closed.emit(isInOrder);
  }

  private start({ command: [program = '', ...args], address }: PlayerPlace): void {
    log.info('[IPCService] spawning player:', program, ...args);
    const player = spawn(program, args, {
      cwd: path.dirname(args[0] ?? program),
      env: { ...process.env, VD_PLAYER_SOCKET: address },
      stdio: ['pipe', 'ignore', 'pipe'],
    });
    player.stdin.on('error', () => {}); // it has ended, which is told below
    player.stdin.end(this.word);
    this.player = player;
    log.info('[IPCService] player process pid:', player.pid);
    player.stderr.on('data', text => log.info('[IPCService] player stderr:', String(text).trim()));
    player.on('error', error => {
      log.error('[IPCService] player process error:', error.message);
      this.close(new PlayerFailure(`Player process error: ${error.message}`, 'player/ended'));
    });
    player.on('exit', code => {
      log.info('[IPCService] player process exited with code:', code);
      const why = code === nothingPlays ? 'player/missing' : 'player/ended';
      this.close(new PlayerFailure('Player process exited', why), code === 0);
    });
  }

  /** Requests carry the account's cookie, so they are for nobody but the player. */
  private async welcome(socket: Socket): Promise<void> {
    socket.on('error', error => log.warn('[IPCService] player connection failed:', error.message));
    const isPlayer = await beginsWith(this.word, socket);
    if (!isPlayer || this.socket || this.failure) {
      log.warn('[IPCService] a connection was refused: it is not the player’s');
      socket.destroy();
      return;
    }
    log.info('[IPCService] ✅ player connected to socket!');
    this.socket = socket;
    pipeline(socket, new IPCStream(frame => this.receive(frame)), error => {
      if (error) log.warn('[IPCService] player connection broken off:', error.message);
      socket.destroy();
      // A program that has ended says why in a moment.
      const close = () => this.close(new PlayerFailure('Player connection closed', 'player/ended'));
      giveUpAfter(error ? 0 : exitPatience, close);
    });
    for (const [id, awaited] of this.awaited) this.dispatch(id, awaited);
  }

  private dispatch(id: number, awaited: Awaited): void {
    const text = this.socket ? `IPC send timeout: frameId=${id}` : 'IPC send timeout (queued)';
    awaited.stopLimit?.();
    // Whoever is silent now would be silent the next time, too.
    const giveUp = () => this.close(new PlayerFailure(text, 'player/silent'));
    awaited.stopLimit = giveUpAfter(this.needs.patienceMs, giveUp);
    this.socket?.write(awaited.frame);
  }

  private receive({ id, flag, data }: PlayerFrame): void {
    log.info(`[IPCService] frame received: id=${id}, flag=${flag}, data=${data.slice(0, 200)}`);
    if (flag === PlayerFrameFlag.RESPONSE) this.takeAnswer(id, data);
    else this.takePush(data);
  }

  private takeAnswer(id: number, data: string): void {
    const awaited = this.awaited.get(id);
    if (!awaited) {
      log.warn(`[IPCService] no pending request for id=${id}`);
      return;
    }
    this.awaited.delete(id);
    awaited.stopLimit?.();
    awaited.resolve(data);
  }

  private takePush(text: string): void {
    try {
      const { cmd, command, data } = JSON.parse(text);
      const isLink = (cmd ?? command) === PlayerCommand.VIDEO_OPEN_URL;
      if (isLink && typeof data?.url === 'string' && data.url) this.urlWanted.emit(data.url);
    } catch (error) {
      log.warn('[IPCStream] decode frame failed:', error);
    }
  }
}
