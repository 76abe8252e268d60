import type { Language } from '../../common/settings';
import type { Shell } from '../../shell/types';
import type { SpeedTests } from '../netdiag/speed/SpeedTests';
import type { CollectorPost } from '../network/CollectorPost';
import type { WebRequestProxy } from '../network/WebRequestProxy';
import type { AppStorage } from '../storage/AppStorage';
import type { DownloadStartQueue } from '../transfer/DownloadStartQueue';
import type { TransferRecoveryCoordinator } from '../transfer/TransferRecoveryCoordinator';
import type { TransferSdkManager } from '../transfer/TransferSdkManager';
import { GracefulQuit } from './GracefulQuit';
import { QuitByHand } from './QuitByHand';
import { settledWithin } from './settledWithin';

/** So long a quit waits for a collector. */
const longestReportMs = 1000;

interface QuitNeeds {
  shell: Shell;
  appStorage: AppStorage;
  speedTests: SpeedTests;
  downloadStartQueue: DownloadStartQueue;
  engines: TransferSdkManager;
  recovery: TransferRecoveryCoordinator;
  webRequests: WebRequestProxy;
  collectorPost: CollectorPost;
  language(): Language;
}

/** Joins the ways out of the client, with what has to end in order first. */
export function createQuit(needs: QuitNeeds) {
  const { shell, speedTests, downloadStartQueue, engines, recovery, webRequests, collectorPost } = needs;
  const quit = new GracefulQuit(shell.app, {
    isBusy: () => speedTests.isRunning || webRequests.hasChanges,
    begin() {
      void speedTests.stopAll();
      downloadStartQueue.beginQuit();
      engines.beginTransferSdkClose();
      recovery.beginQuit();
    },
    async hideAndEnd() {
      // Their pages have closed, and the rest may take seconds.
      for (const window of shell.windows.all()) window.hide();
      const [isConfirmed] = await Promise.all([
        engines.shutdownTransferSdk(),
        speedTests.stopAll(),
        settledWithin(collectorPost.reportsSent(), longestReportMs),
      ]);
      return isConfirmed;
    },
    changesAnswered: () => webRequests.changesAnswered(),
    checkpointSaved: () => recovery.finishQuit(),
  });
  return { quit, quitByHand: new QuitByHand({ ...needs, quit }) };
}
