import type { Cloud } from '../Cloud';
import { openPicture } from '../media/openPicture';
import { toWebp } from '../media/toWebp';
import { type Route, refuse } from '../route';
import type { Note } from '../store/NoteTable';
import { notePicture } from '../store/noteBody';

const use = 'note picture';

/** Of the first picture in the note; nothing when there is none. A new picture has a new address. */
export function notePictureAddress({ id, picture }: Note, { links, config }: Cloud): string {
  if (!picture) return '';
  const { port } = new URL(config.siteAddress);
  return `http://${config.previewPictureHosts[0]}:${port}/note/${links.make(use, { id, picture })}`;
}

export const notePictureRoute = ({ config, links, store }: Cloud): Route => ({
  host: config.previewPictureHosts[0]!,
  method: 'GET',
  path: '/note/*',
  async run(request) {
    const link = links.read<Pick<Note, 'id' | 'picture'>>(use, request.after('/note/'));
    const picture = link && notePicture(store.notes.body(link.id) ?? '');
    if (picture?.digest !== link?.picture || !picture) return refuse(404, 'Not found');
    try {
      return {
        headers: {
          'content-type': 'image/webp',
          'cache-control': 'private, max-age=2592000, immutable',
          'x-content-type-options': 'nosniff',
        },
        body: await toWebp(openPicture(picture.content).rotate(), 256),
      };
    } catch {
      return refuse(404, 'This is no picture.');
    }
  },
});
