import type { Cloud } from '../Cloud';
import { isPicture } from '../isPicture';
import { pictureSizes } from '../media/scalePicture';
import { type Route, refuse } from '../route';
import type { DriveNode } from '../store/NodeTable';
import { mayStillRead, type Reader, readerOf } from './reader';

interface ThumbLink extends Reader {
  sha: string;
}

/**
 * Only pictures have one. A picture keeps its address as long as the account may see it, so that clients can keep what
 * they got from there; in the safe box each unlock makes a new one.
 */
export function thumbAddress(
  uid: number,
  node: DriveNode,
  { links, config }: Cloud,
  unlock?: string,
): string | undefined {
  const { sha, name } = node;
  if (!sha || !isPicture(name)) return undefined;
  const { port } = new URL(config.siteAddress);
  const link = links.make('picture', { sha, ...readerOf(uid, node, unlock) } satisfies ThumbLink);
  return `http://${config.previewPictureHosts[0]}:${port}/small/${link}`;
}

/** Owners see their pictures in the bin, too. */
function maySee(link: ThumbLink, cloud: Cloud): boolean {
  const node = cloud.store.nodes.get(link.key);
  return node !== undefined && mayStillRead(link, cloud) && (!link.guest || node.sha === link.sha);
}

export const thumbRoute = (cloud: Cloud): Route => ({
  host: cloud.config.previewPictureHosts[0]!,
  method: 'GET',
  path: '/small/*',
  async run(request) {
    const link = cloud.links.read<ThumbLink>('picture', request.after('/small/'));
    if (!link || !maySee(link, cloud) || !cloud.store.blobs.has(link.sha)) {
      return refuse(link?.unlock ? 403 : 404, 'Not found');
    }
    const asked = Number(request.query.get('size'));
    const size = pictureSizes.find(size => size === asked) ?? pictureSizes[0];
    const picture = await cloud.scaledPictures.get(link.sha, size);
    if (!picture) return refuse(404, 'This is no picture.');
    return {
      headers: {
        'content-type': picture.type,
        'cache-control': link.unlock ? 'no-store' : 'private, max-age=2592000, immutable',
        'x-content-type-options': 'nosniff',
      },
      body: picture.body,
    };
  },
});
