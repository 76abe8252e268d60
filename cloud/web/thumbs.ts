import sharp from 'sharp';
import type { Cloud } from '../Cloud';
import { type Route, refuse } from '../route';
import type { DriveNode } from '../store/NodeTable';

const pictures = /\.(jpe?g|png|gif|webp|svg)$/i;

/** Pictures only. One content has one address, so that clients can keep the picture. */
export function thumbAddress({ name, sha }: DriveNode, { links, config }: Cloud): string | undefined {
  if (!sha || !pictures.test(name)) return undefined;
  const { port } = new URL(config.siteAddress);
  return `http://${config.previewPictureHosts[0]}:${port}/small/${links.make('thumb', { sha })}`;
}

export const thumbRoute = ({ links, store, config }: Cloud): Route => ({
  host: config.previewPictureHosts[0]!,
  method: 'GET',
  path: '/small/*',
  async run(request) {
    const link = links.read<{ sha: string }>('thumb', request.after('/small/'));
    if (!link || !store.blobs.has(link.sha)) return refuse(404, 'Not found');
    try {
      const small = sharp(store.blobs.pathOf(link.sha)).rotate().resize(256, 256, { fit: 'inside' });
      return {
        headers: { 'content-type': 'image/webp', 'cache-control': 'private, max-age=2592000, immutable' },
        body: await small.webp({ quality: 80 }).toBuffer(),
      };
    } catch {
      return refuse(404, 'This is no picture.');
    }
  },
});
