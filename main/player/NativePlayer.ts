import type { PlayVideoParams } from '../../common/playVideo';
import { Signal } from '../../shell/signal';
import { PlayerCommand } from './IPCProtocol';
import { IPCService, type IPCServiceNeeds } from './IPCService';
import { PlayerFailure } from './PlayerFailure';

interface NativePlayerNeeds extends Pick<IPCServiceNeeds, 'loginInfo'> {
  /** Fails on systems without a player. */
  findPlace(): IPCServiceNeeds['place'];
  patienceMs?: number;
}

/** Shows the films of the drive, one at a time, in a program of its own. */
export class NativePlayer {
  /** The film isn't shown any more. */
  readonly idle = new Signal();
  /** The film was shown, and broke off. */
  readonly failed = new Signal<[failure: PlayerFailure]>();
  readonly urlWanted = new Signal<[url: string]>();
  private running?: Promise<IPCService>;
  /** The one that was asked for last. */
  private film?: { isShown: boolean };
  /** Changes with each film that is asked for, and when none is wanted any more. */
  private turn = 0;

  constructor(private readonly needs: NativePlayerNeeds) {}

  /** Starts the program early, unless it runs. */
  async prelaunch(): Promise<void> {
    await this.run();
  }

  /** Comes back when the film is shown, or another in its place. */
  async play(params: PlayVideoParams): Promise<void> {
    const closed = this.close();
    const { turn } = this;
    await closed;
    const service = await this.run();
    if (turn !== this.turn) return;
    const film = { isShown: false };
    this.film = film;
    await service.send(PlayerCommand.REQUEST_PLAY_VIDEO, toPlayRecord(params));
    film.isShown = true;
  }

  /** Ends the film, also one that isn't shown yet. */
  async close(): Promise<void> {
    this.turn += 1;
    const { film } = this;
    if (!film) return;
    this.film = undefined;
    const service = await this.run();
    await service.send(PlayerCommand.REQUEST_VIDEO_CLOSE, null).catch(() => {});
    if (film.isShown) this.idle.emit();
  }

  destroy(): void {
    const end = (service: IPCService) => service.close(new Error('IPCService destroyed'), true);
    this.running?.then(end, () => {}); // told to whoever has started it
  }

  private run(): Promise<IPCService> {
    this.running ??= this.start().catch(error => {
      this.running = undefined;
      throw error;
    });
    return this.running;
  }

  private async start(): Promise<IPCService> {
    const { findPlace, loginInfo, patienceMs = 30_000 } = this.needs;
    const service = new IPCService({ place: findPlace(), loginInfo, patienceMs });
    service.closed.once(isInOrder => {
      const { film } = this;
      this.running = undefined;
      this.film = undefined;
      // Whoever waits for a film hears of a failure in the answer.
      if (!film?.isShown) return;
      if (!isInOrder) this.failed.emit(new PlayerFailure('Player has ended amid a film', 'player/ended'));
      this.idle.emit();
    });
    service.urlWanted.on(url => this.urlWanted.emit(url));
    await service.open();
    return service;
  }
}

const toPlayRecord = (film: PlayVideoParams) => ({
  uin: film.uin ?? 0,
  highdefinition_url: film.highdefinitionUrl ?? '',
  original_url: film.originalUrl ?? '',
  fileid: film.fileid ?? '',
  folderkey: film.folderkey ?? '',
  filename: film.filename ?? '',
  createtime: film.createtime ?? 0,
  modifytime: film.modifytime ?? 0,
  filesize: film.filesize ?? 0,
  viptype: film.viptype ?? 0,
  cookie: film.cookie ?? '',
});

export type PlayRecord = ReturnType<typeof toPlayRecord>;
