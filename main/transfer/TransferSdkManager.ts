import { HostFailure } from '../../common/hostFailure';
import { type ProxySettings, type TransferSettings, usableProxy } from '../../common/settings';
import { createMainLogger } from '../log/logger';
import type { DownloadService } from './download/DownloadService';
import type { DownloadTargetRecord } from './download/targetRecords';
import type { TransferPowerSave } from './TransferPowerSave';
import type { UploadService } from './upload/UploadService';

const log = createMainLogger('transfer-sdk');
const tag = '[TransferSdkManager]';

const automaticPoolSize = 10;

/** How a service begins; the limit in bytes per second, 0 for none. */
export interface PoolSettings {
  poolSize: number;
  speedLimit: number;
}

interface TransferSdkNeeds {
  settings: { getTransfer(): TransferSettings };
  powerSave: TransferPowerSave;
  createUploadService(pool: PoolSettings): UploadService;
  createDownloadService(pool: PoolSettings): DownloadService;
}

type Direction = 'upload' | 'download';

/** The upload and download services of this process, from the start of their engines to the quit. */
export class TransferSdkManager {
  private uploadService: UploadService | undefined;
  private downloadService: DownloadService | undefined;
  private isClosing = false;
  private isShutDown = false;

  constructor(private readonly needs: TransferSdkNeeds) {}

  initTransferSdk(): void {
    const upload = { poolSize: this.poolSize('upload'), speedLimit: this.storedSpeedLimit('upload') };
    const download = { poolSize: this.poolSize('download'), speedLimit: this.storedSpeedLimit('download') };
    this.uploadService = this.needs.createUploadService(upload);
    this.downloadService = this.needs.createDownloadService(download);
    log.info(`${tag} initialized (upload pool=${upload.poolSize}, download pool=${download.poolSize})`);
  }

  getUploadService(): UploadService {
    if (this.isClosing) throw new HostFailure('upload/closing');
    if (this.uploadService) return this.uploadService;
    throw new Error(`${tag} UploadService is not initialized. Call initTransferSdk() first.`);
  }

  getDownloadService(): DownloadService {
    if (this.isClosing) throw new HostFailure('download/closing');
    if (this.downloadService) return this.downloadService;
    throw new Error(`${tag} DownloadService is not initialized. Call initTransferSdk() first.`);
  }

  /** Only an HTTP proxy is for the engines. */
  applyProxy(settings: ProxySettings): void {
    const { type, host, port, username, password } = usableProxy(settings);
    const proxy =
      type === 'http'
        ? { proxyUrl: host, proxyPort: port, proxyUser: username, proxyPassword: password }
        : { proxyUrl: '', proxyPort: 0, proxyUser: '', proxyPassword: '' };
    this.uploadService?.setProxy(proxy);
    this.downloadService?.setProxy(proxy);
    log.info(`${tag} proxy applied, type: ${type}`);
  }

  setContext(account: { uin: string }): void {
    this.uploadService?.setContext(account);
    this.downloadService?.setContext(account);
    log.info(`${tag} context set, uin: ${account.uin}`);
  }

  clearTransferSdkContext(): void {
    this.setContext({ uin: '' });
  }

  /** Also while the services close: pages save their lists then. */
  discardLeftovers(taskId: string, target: DownloadTargetRecord): void {
    this.downloadService?.discardLeftovers(taskId, target);
  }

  /** Answers the size in effect. */
  applyUploadPoolSize(): number {
    return this.uploadService?.applyMaxThreadCount(this.poolSize('upload')) ?? 0;
  }

  async applyDownloadPoolSize(): Promise<number> {
    return this.downloadService?.applyChannelCount(this.poolSize('download')) ?? 0;
  }

  applyUploadSpeedLimit(settings: TransferSettings): void {
    this.uploadService?.setSpeedLimit(speedLimitOf('upload', settings));
  }

  applyDownloadSpeedLimit(settings: TransferSettings): void {
    this.downloadService?.setSpeedLimit(speedLimitOf('download', settings));
  }

  applyPreventSleep(): void {
    this.needs.powerSave.follow();
  }

  /** From now on nobody gets at the services. */
  beginTransferSdkClose(): void {
    this.isClosing = true;
  }

  /** True when the engines have confirmed their end. */
  async shutdownTransferSdk(): Promise<boolean> {
    this.isShutDown = true;
    this.needs.powerSave.reset();
    const isUploadOver = this.destroyUploadService();
    const isDownloadOver = (await this.downloadService?.shutdownForQuit()) ?? true;
    return isUploadOver && isDownloadOver;
  }

  destroyTransferSdk(): void {
    this.destroyUploadService();
    if (!this.isShutDown) this.downloadService?.destroy();
    if (process.platform !== 'darwin') this.downloadService?.forceQuit();
    this.downloadService = undefined;
    log.info(`${tag} destroyed`);
  }

  private destroyUploadService(): boolean {
    try {
      this.uploadService?.destroy();
      return true;
    } catch (error) {
      log.error(`${tag} upload shutdown failed:`, error);
      return false;
    } finally {
      this.uploadService = undefined;
    }
  }

  private poolSize(direction: Direction): number {
    const wanted = this.needs.settings.getTransfer()[`${direction}ParallelTasks`];
    return Number.isFinite(wanted) && wanted > 0 ? Math.floor(wanted) : automaticPoolSize;
  }

  private storedSpeedLimit(direction: Direction): number {
    return speedLimitOf(direction, this.needs.settings.getTransfer());
  }
}

/** In bytes per second; 0 for none. */
function speedLimitOf(direction: Direction, settings: TransferSettings): number {
  const limit = Math.floor(settings[`${direction}SpeedLimitValue`] * 1024);
  const isLimited = settings[`${direction}SpeedLimitType`] === 'limited';
  return isLimited && Number.isSafeInteger(limit) && limit > 0 ? limit : 0;
}
