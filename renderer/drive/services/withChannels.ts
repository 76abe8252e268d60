import type { DownloadLink } from '../../../common/downloadLink';

export interface VipState {
  vipType?: number;
  isVip: boolean;
  isSuperVip: boolean;
}

/** Members download over more connections. */
const defaultChannelCount = (count: number | undefined, vip: VipState | undefined) => {
  if (count && count > 0) return count;
  return vip?.isSuperVip || vip?.vipType === 2 ? 4 : 2;
};

export const withChannels = (link: DownloadLink, vip: VipState | undefined): DownloadLink => ({
  ...link,
  channelCount: defaultChannelCount(link.channelCount, vip),
});
