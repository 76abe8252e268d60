import { HostFailure } from '../../common/hostFailure';
import type { ProxySettings, TransferSettings } from '../../common/settings';
import { createMainLogger } from '../log/logger';
import type { DownloadService } from './download/DownloadService';

const log = createMainLogger('transfer-sdk');
const tag = '[TransferSdkManager]';

/** The upload and download engines of this process. Until they are there, it refuses or ignores what it is asked. */
export class TransferSdkManager {
  private closing = false;

  initTransferSdk(): void {}

  getDownloadService(): DownloadService {
    if (this.closing) throw new HostFailure('download/closing');
    throw new Error(`${tag} DownloadService is not initialized. Call initTransferSdk() first.`);
  }

  applyProxy(_proxy: ProxySettings): void {
    log.warn(`${tag} applyProxy called before init, ignored`);
  }

  setContext(_account: { uin: string }): void {
    log.warn(`${tag} setContext called before init, ignored`);
  }

  clearTransferSdkContext(): void {}

  /** Answers the size in effect. */
  applyUploadPoolSize(): number {
    log.warn(`${tag} applyUploadPoolSize before init, ignored`);
    return 0;
  }

  async applyDownloadPoolSize(): Promise<number> {
    log.warn(`${tag} applyDownloadPoolSize before init, ignored`);
    return 0;
  }

  applyUploadSpeedLimit(_settings: TransferSettings): void {}

  applyDownloadSpeedLimit(_settings: TransferSettings): void {}

  beginTransferSdkClose(): void {
    this.closing = true;
  }

  /** True when the engines have confirmed their end. */
  async shutdownTransferSdk(): Promise<boolean> {
    return true;
  }

  destroyTransferSdk(): void {}
}
