import { randomUUID } from 'node:crypto';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { HostFailure } from '../../../common/hostFailure';
import type { UploadEngine } from '../../../engine';
import type { Stop } from '../../../shell/signal';
import { createMainLogger } from '../../log/logger';
import type { Monitor } from '../../monitor/Monitor';
import { engineFolder, engineIdentity } from '../engineIdentity';
import { probeUploads } from './probeUploads';
import { ShaTasks } from './ShaTasks';
import { UploadTasks } from './UploadTasks';
import type { FileUploadOrder, UploadOrder } from './uploadOrders';

const log = createMainLogger('upload-service');
const largestPool = 10;

interface UploadServiceNeeds {
  engine: UploadEngine;
  monitor: Monitor;
  /** Of the client. */
  version: string;
  /** As asked for; at most ten blocks are on their way at once. */
  poolSize: number;
  /** In bytes per second; 0 for none. */
  speedLimit?: number;
}

/** A task of the engine comes to be after the current turn, so that a stop in the same turn wins. */
export interface UploadRegistration {
  fileId: string;
  ready: Promise<void>;
}

/** Brings local files into the cloud, and works out their hashes first. */
export class UploadService {
  private readonly shas: ShaTasks;
  private readonly uploads: UploadTasks;
  private readonly pending = new Set<string>();
  private readonly stopProbe: Stop;
  private threadCount: number;
  private uin = '';
  private isDestroyed = false;

  constructor(private readonly needs: UploadServiceNeeds) {
    const { engine, version, poolSize, speedLimit = 0 } = needs;
    this.threadCount = usablePool(poolSize) ?? 1;
    this.shas = new ShaTasks(needs);
    this.uploads = new UploadTasks(needs);
    engine.init(
      {
        ...engineIdentity(version),
        localPath: engineFolder(),
        isRdm: false,
        appid: process.platform === 'darwin' ? 30032 : 30031,
        maxThreadCount: this.threadCount,
        allowInsecureTls: false,
      },
      {
        onFinish: finish => this.uploads.finish(finish),
        onProgress: progress => this.uploads.advance(progress),
        onCalcShaProgress: progress => this.shas.advance(progress),
        onCalcShaFinish: finish => this.shas.finish(finish),
        onCancelled: report => log.debug('[upload] cancelled:', report),
      },
    );
    engine.setSpeedLimit(speedLimit);
    log.info(`[upload] pool=${this.threadCount} (requested=${poolSize})`);
    engine.setTestUploadEnv(false);
    engine.setNetType(1);
    engine.vipSpeedup();
    this.stopProbe = probeUploads(this.shas.live.activity, this.uploads.live.activity);
  }

  get poolSize(): number {
    return this.threadCount;
  }

  /** An account is signed in. */
  get hasContext(): boolean {
    return this.uin !== '';
  }

  /** Files that are hashed or uploaded. */
  get liveTaskCount(): number {
    return this.shas.live.ids().length + this.uploads.live.ids().length;
  }

  /** Answers the size in effect. */
  applyMaxThreadCount(requested: number): number {
    const count = usablePool(requested);
    if (this.isDestroyed || !count || count === this.threadCount) return this.threadCount;
    try {
      this.needs.engine.setMaxThreadCount(count);
    } catch (error) {
      log.error(`[upload] setMaxThreadCount(${count}) failed:`, error);
      return this.threadCount;
    }
    log.info(`[upload] maxThreadCount ${this.threadCount} -> ${count} (requested=${requested})`);
    this.threadCount = count;
    return count;
  }

  /** Another account ends all that runs. */
  setContext({ uin }: { uin: string }): void {
    if (uin === this.uin) return;
    this.uin = uin;
    this.pending.clear();
    for (const fileId of this.shas.live.ids()) this.shas.stop(fileId);
    for (const fileId of this.uploads.live.ids()) this.uploads.stop(fileId);
  }

  /** In bytes per second, for all uploads together; 0 for none. */
  setSpeedLimit(bytesPerSecond: number): void {
    if (!this.isDestroyed) this.needs.engine.setSpeedLimit(bytesPerSecond);
  }

  /** An empty address means no proxy. */
  setProxy(proxy: { proxyUrl: string; proxyPort: number; proxyUser: string; proxyPassword: string }): void {
    const { proxyUrl, proxyPort, proxyUser, proxyPassword } = proxy;
    if (!this.isDestroyed) this.needs.engine.setHttpProxy(proxyUrl, proxyPort, proxyUser, proxyPassword);
  }

  createEncrypt(order: UploadOrder): UploadRegistration {
    return this.register(order, fileId => this.shas.create(fileId, order));
  }

  startEncrypt(fileId: string, blockSize: number): void {
    void this.shas.start(fileId, blockSize);
  }

  /** No event follows. */
  stopEncrypt(fileId: string): void {
    this.pending.delete(fileId);
    this.shas.stop(fileId);
  }

  createUpload(order: FileUploadOrder): UploadRegistration {
    return this.register(order, fileId => this.uploads.create(fileId, Number(this.uin) || 0, order));
  }

  startUpload(fileId: string): void {
    void this.uploads.start(fileId);
  }

  /** The end of the upload can't be taken back, and its event is sure to come. */
  isCommitting(fileId: string): boolean {
    return this.uploads.isCommitting(fileId);
  }

  /** No event follows. */
  stopUpload(fileId: string): void {
    this.pending.delete(fileId);
    this.uploads.stop(fileId);
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    this.stopProbe();
    this.pending.clear();
    this.shas.live.dispose();
    this.uploads.dispose();
    this.needs.engine.fini();
  }

  private register(
    { taskId, filePath, assertOwner }: UploadOrder,
    create: (fileId: string) => void,
  ): UploadRegistration {
    if (this.isDestroyed) throw new HostFailure('upload/service-ended');
    const fileId = JSON.stringify({ fileID: filePath, taskId, attempt: randomUUID() });
    this.pending.add(fileId);
    const whenReady = async () => {
      await nextTurn();
      if (!this.pending.delete(fileId)) throw new HostFailure('upload/ended');
      assertOwner?.();
      create(fileId);
    };
    return { fileId, ready: whenReady() };
  }
}

function usablePool(requested: number): number | undefined {
  const count = Math.min(Math.floor(requested), largestPool);
  return count > 0 ? count : undefined;
}
