import type {
  DownloadCallbacks,
  DownloadEngine,
  DownloadEngineConfig,
  DownloadTaskActivity,
  DownloadTaskParams,
  SessionHooks,
  TargetCapture,
} from '../types';

/** Brings files to the disk. Its requests are sent by whoever hosts it. */
export class Downloads implements DownloadEngine {
  async init(_config: DownloadEngineConfig, _callbacks: DownloadCallbacks, _hooks: SessionHooks) {}
  setNetType(_type: number) {}
  async speedUp() {}
  async speedDown() {}
  setChannelCount(_priority: 1 | 2, _count: number) {}
  async createDownloadTask(_params: DownloadTaskParams): Promise<number> {
    throw new Error('Not built yet');
  }
  async captureDownloadTarget(_path: string): Promise<TargetCapture> {
    throw new Error('Not built yet');
  }
  async createGuardedDownloadTask(_params: DownloadTaskParams, _capture: TargetCapture): Promise<number> {
    throw new Error('Not built yet');
  }
  async removeDownloadRecovery(_recoveryPath: string) {}
  async startTask(_taskId: number) {}
  async stopTask(_taskId: number) {}
  getDownloadTaskActivity(_taskId: number): DownloadTaskActivity | undefined {
    return undefined;
  }
  sessionDataCb(_requestId: number, _bytes: Uint8Array): void | Promise<void> {}
  sessionProgressCb() {}
  sessionResultCb(_requestId: number, _code: number, _message: string, _body: Uint8Array) {}
  sessionSetReadPause(_requestId: number, _milliseconds: number) {}
  setProxy() {}
  async fini() {}
  forceQuit() {}
}
