import { readdirSync } from 'node:fs';
import path from 'node:path';
import sharp from 'sharp';
import type { Cloud } from '../Cloud';
import { seedFolder } from '../ownFolders';
import type { Account } from '../store/AccountTable';
import { looseAlbum } from '../store/AlbumTable';
import { folderAt } from './folderAt';

interface Filling {
  photos: number;
  years: number;
  albums: number;
}

const year = 365.25 * 24 * 60 * 60 * 1000;
/**
 * As many photos in a row lie in one album, as after a journey; the next ones are in none. It shares no divisor with
 * the number of pictures, so that the albums have different covers.
 */
const journey = 97;

/** Photos of so many years up to now, all uploaded just now, in a folder for each year. */
export async function fillPhotos(
  account: Account,
  place: string,
  { photos, years, albums: albumCount }: Filling,
  { store, pictureReader }: Cloud,
): Promise<void> {
  const pictures = (await Promise.all(seedPictures().map(tinted))).flat();
  const contents = pictures
    .map(content => ({ sha: store.blobs.add(content), size: content.length }))
    // Neighbours shall differ in more than their colours.
    .sort((a, b) => (a.sha < b.sha ? -1 : 1));
  for (const { sha } of contents) await pictureReader.read(sha);

  const { uid } = account;
  const { drive, nodes, albums } = store;
  const now = store.clock.now();
  const entries = Array.from({ length: photos }, (_, at) => {
    // Whole seconds, as cameras write them.
    const taken = Math.floor((now - (at * years * year) / photos) / 1000) * 1000;
    const [day = '', time] = new Date(taken).toLocaleString('sv').replace(/[-:]/g, '').split(' ');
    const trip = Math.floor(at / journey);
    return {
      folder: day.slice(0, 4),
      album: trip % 2 ? undefined : (trip / 2) % albumCount,
      file: {
        ...contents[at % contents.length]!,
        name: `IMG_${day}_${time}.jpg`,
        is_dir: 0 as const,
        taken,
        created: now - at,
        modified: now - at,
      },
    };
  });
  store.whole(() => {
    const known = new Map(albums.list(uid).map(({ id, name }) => [name, id]));
    const idOf = (number: number) => known.get(`相册 ${number}`) ?? albums.add(uid, `相册 ${number}`);
    const ids = Array.from({ length: albumCount }, (_, at) => idOf(at + 1));
    for (const name of new Set(entries.map(({ folder }) => folder))) {
      const folder = folderAt(account, `${place}/${name}`, store);
      const added = entries.filter(
        entry => entry.folder === name && !nodes.childNamed(folder, entry.file.name),
      );
      const keys = drive.addAll(
        uid,
        folder,
        added.map(({ file }) => file),
      );
      for (const [album, id] of ids.entries()) {
        const its = keys.filter((_, at) => added[at]!.album === album);
        albums.move(uid, its, looseAlbum.id, id);
      }
    }
  });
}

const seedPictures = () =>
  readdirSync(seedFolder)
    .filter(name => name.endsWith('.jpg'))
    .map(name => path.join(seedFolder, name));

/** In ten colours, and without its date: each photo has its own. */
async function tinted(file: string): Promise<Buffer[]> {
  const { data, info } = await sharp(file)
    .rotate()
    .resize(800, 800, { fit: 'inside' })
    .raw()
    .toBuffer({ resolveWithObject: true });
  return Promise.all(
    Array.from({ length: 10 }, (_, tint) =>
      sharp(data, { raw: info })
        .modulate({ hue: 36 * tint })
        .jpeg({ quality: 75 })
        .toBuffer(),
    ),
  );
}
