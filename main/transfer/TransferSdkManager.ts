import type { ProxySettings } from '../../common/settings';

/** The upload and download engines of this process. */
export class TransferSdkManager {
  initTransferSdk(): void {}

  applyProxy(_proxy: ProxySettings): void {}

  setContext(_account: { uin: string }): void {}

  beginTransferSdkClose(): void {}

  /** True when the engines have confirmed their end. */
  async shutdownTransferSdk(): Promise<boolean> {
    return true;
  }

  destroyTransferSdk(): void {}
}
