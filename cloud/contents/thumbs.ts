import type { Cloud } from '../Cloud';
import { isPicture } from '../isPicture';
import { pictureSizes } from '../media/scalePicture';
import { type Route, refuse } from '../route';
import type { DriveNode } from '../store/NodeTable';

/**
 * Pictures only. One content has one address, so that clients can keep the picture. But with a date that isn't the
 * content's, as the photos of a filled library have, each counts as a picture of its own.
 */
export function thumbAddress(
  { name, sha, taken }: DriveNode,
  { links, config, store }: Cloud,
): string | undefined {
  if (!sha || !isPicture(name)) return undefined;
  const isOwn = taken && taken !== store.pictures.get(sha)?.taken;
  const { port } = new URL(config.siteAddress);
  const link = links.make('thumb', { sha, ...(isOwn && { taken }) });
  return `http://${config.previewPictureHosts[0]}:${port}/small/${link}`;
}

export const thumbRoute = ({ links, store, config, scaledPictures }: Cloud): Route => ({
  host: config.previewPictureHosts[0]!,
  method: 'GET',
  path: '/small/*',
  async run(request) {
    const link = links.read<{ sha: string }>('thumb', request.after('/small/'));
    if (!link || !store.blobs.has(link.sha)) return refuse(404, 'Not found');
    const asked = Number(request.query.get('size'));
    const size = pictureSizes.find(size => size === asked) ?? pictureSizes[0];
    const picture = await scaledPictures.get(link.sha, size);
    if (!picture) return refuse(404, 'This is no picture.');
    return {
      headers: {
        'content-type': picture.type,
        'cache-control': 'private, max-age=2592000, immutable',
        'x-content-type-options': 'nosniff',
      },
      body: picture.body,
    };
  },
});
