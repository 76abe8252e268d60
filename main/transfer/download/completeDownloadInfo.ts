import type { DownloadInfo } from '../../../common/transferInputs';
import type { TransferMembership } from '../TransferMembership';
import type { FullDownloadInfo } from './DownloadRecord';

const smallestBlock = 2 * 1024 * 1024;
const usualSpeedLimit = 200 * 1024;

/** With what a download takes for fields that its page has left out. */
export const completeDownloadInfo = (
  info: DownloadInfo,
  membership: Pick<TransferMembership, 'resolveDownloadChannelCount'>,
): FullDownloadInfo => ({
  ...info,
  downloadIp: info.downloadIp ?? '',
  fileSha1: info.fileSha1 ?? '',
  cookie: info.cookie ?? '',
  speedLimit: info.speedLimit ?? usualSpeedLimit,
  channelCount: membership.resolveDownloadChannelCount(info.channelCount),
  blockSize: Math.max(info.blockSize ?? 0, smallestBlock),
  highPrority: info.highPrority ?? 2,
});
