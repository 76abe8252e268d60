import type { DownloadEngine, SessionHooks } from '../../../engine';
import type { Monitor } from '../../monitor/Monitor';
import type { DownloadRecord } from '../download/DownloadRecord';
import type { TransferSession } from './TransferSession';

interface SessionBridgeNeeds {
  engine: Pick<
    DownloadEngine,
    'sessionDataCb' | 'sessionProgressCb' | 'sessionResultCb' | 'sessionSetReadPause' | 'setProxy'
  >;
  session: TransferSession;
  monitor: Monitor;
  /** The downloads whose link has the path of this address, the latest last. */
  downloadsAt(url: string): DownloadRecord[];
  feedSpeed(fileId: string, bytes: number): void;
}

/** Sends the engine's requests, and lets it have only answers that fit them. */
export class SessionBridge implements SessionHooks {
  constructor(readonly needs: SessionBridgeNeeds) {}

  onGet(_request: Parameters<SessionHooks['onGet']>[0]): void {}

  onPost(_request: Parameters<SessionHooks['onPost']>[0]): void {}

  onClose(_requestId: number): void {}

  /** In bytes per second, of all downloads together; 0 for none. */
  setSpeedLimit(_bytesPerSecond: number): void {}

  get isLimited(): boolean {
    return false;
  }

  /** Without host or port the system's proxy counts. */
  setProxy(_proxy: { proxyUrl: string; proxyPort: number; proxyUser: string; proxyPassword: string }): void {}

  /** So long the engine has taken to create a task. */
  noteCreation(_milliseconds: number): void {}

  /** The engine has finished the download. */
  noteFinish(_record: DownloadRecord): void {}

  /** How the requests of the running start went. */
  logRequests(_record: DownloadRecord, _outcome: 'sdk_finish' | 'watchdog', _engineCode?: number): void {}

  /** Closes what is under way; the engine hears of none of it. */
  destroy(): void {}
}
