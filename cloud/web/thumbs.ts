import type { Cloud } from '../Cloud';
import { isPicture } from '../isPicture';
import { pictureSizes } from '../media/scalePicture';
import { type Route, refuse } from '../route';
import type { DriveNode } from '../store/NodeTable';

/** Pictures only. One content has one address, so that clients can keep the picture. */
export function thumbAddress({ name, sha }: DriveNode, { links, config }: Cloud): string | undefined {
  if (!sha || !isPicture(name)) return undefined;
  const { port } = new URL(config.siteAddress);
  return `http://${config.previewPictureHosts[0]}:${port}/small/${links.make('thumb', { sha })}`;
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
