import type { PlayVideoParams } from '../../common/playVideo';
import { Signal } from '../../shell/signal';
import { PlayerCommand } from './IPCProtocol';
import { IPCService, type IPCServiceNeeds } from './IPCService';

interface NativePlayerNeeds extends Pick<IPCServiceNeeds, 'loginInfo'> {
  /** Fails on systems without a player. */
  findPlace(): IPCServiceNeeds['place'];
  patienceMs?: number;
}

/** Shows the films of the drive, one at a time, in a program of its own. */
export class NativePlayer {
  /** The film is over, or its window was closed. */
  readonly idle = new Signal();
  readonly failed = new Signal<[reason: string]>();
  readonly urlWanted = new Signal<[url: string]>();
  private running?: Promise<IPCService>;
  private isPlaying = false;

  constructor(private readonly needs: NativePlayerNeeds) {}

  /** Starts the program early, unless it runs. */
  async prelaunch(): Promise<void> {
    await this.run();
  }

  async play(film: PlayVideoParams): Promise<void> {
    await this.close();
    try {
      const service = await this.run();
      await service.send(PlayerCommand.REQUEST_PLAY_VIDEO, toPlayRecord(film));
      this.isPlaying = true;
    } catch (error) {
      this.failed.emit(String(error));
      throw error;
    }
  }

  async close(): Promise<void> {
    if (!this.isPlaying) return;
    const service = await this.run();
    await service.send(PlayerCommand.REQUEST_VIDEO_CLOSE, null).catch(() => {});
    this.becomeIdle();
  }

  destroy(): void {
    const end = (service: IPCService) => service.close(new Error('IPCService destroyed'));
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
    service.closed.once(() => {
      this.running = undefined;
      this.becomeIdle();
    });
    service.urlWanted.on(url => this.urlWanted.emit(url));
    await service.open();
    return service;
  }

  private becomeIdle(): void {
    if (!this.isPlaying) return;
    this.isPlaying = false;
    this.idle.emit();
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
