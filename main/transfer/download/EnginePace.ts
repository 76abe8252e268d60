import type { DownloadEngine } from '../../../engine';
import { createMainLogger } from '../../log/logger';

const log = createMainLogger('download-service');
const largestPool = 10;
const usualPool = 6;

/** How many downloads the engine transfers at once, and whether a file may have more than two connections. */
export class EnginePace {
  /** The engine works as it should from the first task on. */
  readonly ready: Promise<void>;
  private size: number;
  private isFast = false;
  private isEnded = false;
  private switching: Promise<void>;

  /** `start` gets the channels of each priority, or nothing where the engine may decide. */
  constructor(
    private readonly engine: DownloadEngine,
    poolSize: number,
    start: (channels: Record<1 | 2, number> | undefined) => Promise<void>,
  ) {
    const wanted = Number.isFinite(poolSize) ? Math.floor(poolSize) : 0;
    this.size = wanted > 0 ? Math.min(wanted, largestPool) : usualPool;
    this.ready = start(wanted > 0 ? { 1: this.size, 2: this.size } : undefined).then(() => this.apply(false));
    this.switching = this.ready.catch(error => log.error('[download] engine init failed:', error));
  }

  get poolSize(): number {
    return this.size;
  }

  get vipSpeedUp(): boolean {
    return this.isFast;
  }

  /** One switch after the other, in the order of the calls. */
  setVipSpeedUp(on: boolean): Promise<void> {
    if (!this.isEnded && on !== this.isFast) {
      this.isFast = on;
      this.switching = this.switching.then(() => this.apply(on));
    }
    return this.switching;
  }

  /** Answers the size in effect. */
  applyChannelCount(count: number): number {
    const size = Math.min(Math.floor(count), largestPool);
    if (this.isEnded || !Number.isFinite(count) || count <= 0 || size === this.size) return this.size;
    const before = this.size;
    this.size = size;
    try {
      this.engine.setChannelCount(1, size);
      this.engine.setChannelCount(2, size);
      log.info(`[download] channelCount ${before} -> ${size} (requested=${count})`);
    } catch (error) {
      this.size = before;
      log.error(`[download] setChannelCount(${size}) failed, revert to ${before}:`, error);
    }
    return this.size;
  }

  end(): void {
    this.isEnded = true;
  }

  private async apply(isFast: boolean): Promise<void> {
    if (this.isEnded) return;
    log.info(`[download] speed mode -> ${isFast ? 'vip (speedUp)' : 'normal (speedDown, 2 conns)'}`);
    try {
      await (isFast ? this.engine.speedUp() : this.engine.speedDown());
    } catch (error) {
      log.warn(`[download] ${isFast ? 'speedUp' : 'speedDown'} failed:`, error);
    }
  }
}
