import { channels } from '../../bridge/channels';
import type { TransferSettings } from '../../common/settings';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { TransferService } from './service/TransferService';

/** The settings, and what the host's engines can bear, rule how many transfers run at once. Answers its stop. */
export function applyTransferSettings(
  { ipc }: PlatformAdapter,
  { parallelism }: TransferService,
  onSettings: (settings: TransferSettings) => void,
): () => void {
  const limitsBytes = ipc.invoke(channels.upload.supportsByteRateLimit).catch(() => false);
  const orNothing = () => undefined;
  void ipc
    .invoke(channels.upload.getPoolSize)
    .then(size => parallelism.setUploadPoolCapacity(size), orNothing);
  let reads = 0;
  const read = async (given?: TransferSettings) => {
    const mine = ++reads;
    const [poolSize, settings, canLimitBytes] = await Promise.all([
      ipc.invoke(channels.download.getPoolSize).catch(orNothing),
      given ?? ipc.invoke(channels.settings.getTransfer).catch(orNothing),
      limitsBytes,
    ]);
    if (mine !== reads) return; // they have changed since
    if (poolSize !== undefined) parallelism.setDownloadPoolCapacity(poolSize);
    if (!settings) return;
    onSettings(settings);
    const { uploadSpeedLimitType, uploadSpeedLimitValue } = settings;
    const isLimited = uploadSpeedLimitType === 'limited' && uploadSpeedLimitValue > 0;
    parallelism.applyUploadThrottle(!canLimitBytes && isLimited);
    parallelism.applyDownloadParallelism(settings.downloadParallelTasks);
    parallelism.applyUploadParallelism(settings.uploadParallelTasks);
  };
  void read();
  return ipc.on(channels.settings.transferChanged, settings => void read(settings));
}
