import type {} from '../../../bridge/page/globals';
import { type Config, defaultCloudPort, makeConfig } from '../../../common/config';
import { isLocalHost, isWithinDomain } from '../../../common/hosts';

export const makeThumbUrlNormalizer =
  ({ avatarHosts, thumbnailHosts }: Pick<Config, 'avatarHosts' | 'thumbnailHosts'>) =>
  <Address extends string | undefined>(address: Address): Address | string => {
    if (!address || !URL.canParse(address)) return address;
    const url = new URL(address);
    const isFrom = (hosts: string[]) => hosts.some(host => isWithinDomain(url.hostname, host));
    const isThumbnail = isFrom(thumbnailHosts);
    if (!isThumbnail && !isFrom(avatarHosts)) return address;

    if (url.protocol === 'http:' && !isLocalHost(url.hostname)) url.protocol = 'https:';
    // Not through `searchParams`, which would write the rest anew: it may be signed.
    if (isThumbnail && !url.searchParams.has('size')) url.search += `${url.search ? '&' : '?'}size=256`;
    return url.href;
  };

/** Has avatars and thumbnails come over https, and thumbnails in the size that lists show. */
export const normalizeThumbUrl = makeThumbUrlNormalizer(globalThis.vdBuild ?? makeConfig(defaultCloudPort));

/** The picture of a note; "http://" stands for none. */
export const noteThumbUrl = (address = ''): string | undefined =>
  URL.parse(address)?.hostname ? normalizeThumbUrl(address) : undefined;

/** The picture behind a thumbnail, as large as a person looks at it. */
export function viewerImageUrl(thumbUrl: string | undefined): string | undefined {
  if (!thumbUrl) return undefined;
  const [address = '', mark = ''] = thumbUrl.split(/(?=#)/);
  const sized = address.replace(/([?&]size=)\d+/, (_, name) => `${name}1600`);
  const large = sized === address ? `${address}${address.includes('?') ? '&' : '?'}size=1600` : sized;
  return large + mark;
}
