import type { HashThreads } from '../hash/HashThreads';
import type { UploadCallbacks, UploadEngine, UploadEngineConfig, UploadTaskParams } from '../types';
import { ShaRuns } from './ShaRuns';

export class Uploads implements UploadEngine {
  private shaRuns?: ShaRuns;

  constructor(private readonly threads: HashThreads) {}

  init(_config: UploadEngineConfig, callbacks: UploadCallbacks): void {
    this.shaRuns = new ShaRuns(this.threads, callbacks);
  }

  setTestUploadEnv(): void {}
  setNetType(): void {}
  vipSpeedup(): void {}
  setMaxThreadCount(_count: number): void {}
  setSpeedLimit(_bytesPerSecond: number): void {}

  createUploadTask(_params: UploadTaskParams): number {
    throw new Error('Uploads come soon');
  }

  startTask(_taskId: number): void {}
  stopTask(_taskId: number): void {}

  hasRecentUploadActivity(_taskId: number): boolean {
    return false;
  }

  startCalcSha(fileId: string, blockSize: number, path: string): void {
    this.shaRuns?.start(fileId, blockSize, path);
  }

  stopCalcSha(fileId: string): void {
    this.shaRuns?.stop(fileId);
  }

  setHttpProxy(_url: string, _port: number, _user: string, _password: string): void {}

  fini(): void {
    this.shaRuns?.end();
  }
}
