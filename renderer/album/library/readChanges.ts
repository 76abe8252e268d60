import { type AlbumPhoto, isSameAlbumPhoto, photoTime } from '../records';
import { LoadedPhotos, type PhotoPage } from './LoadedPhotos';

interface Changes {
  old: LoadedPhotos;
  /** How many photos there are more than when the old list was read; nothing if that list is not to be relied on. */
  growth: number | undefined;
  page: PhotoPage;
  lastShown: AlbumPhoto | undefined;
  /** Answers nothing when what was read is of no use any more. */
  readOn(loaded: LoadedPhotos): Promise<PhotoPage> | undefined;
}

/**
 * Reads a list anew: down to where it goes on as the old one, or to the last photo on the screen, so that nothing
 * moves there.
 */
export async function readChanges({ old, growth, page, lastShown, readOn }: Changes): Promise<LoadedPhotos> {
  const keep = keepUnchanged(old.photos);
  const fresh = new LoadedPhotos();
  const mayGoOn = growth !== undefined && (old.finished || old.serverVersion !== '' || !page.serverVersion);
  for (let next: PhotoPage | undefined = page; next; next = await readOn(fresh)) {
    fresh.add({ ...next, items: next.items.map(keep) });
    const last = fresh.photos.at(-1);
    if (!last || fresh.finished) break;

    const rest = mayGoOn && old.has(last) ? photosBehind(last, old.photos) : [];
    if (rest.length && fresh.photos.length + rest.length === old.photos.length + growth!) {
      fresh.add({ items: rest, finished: old.finished, serverVersion: old.serverVersion });
      break;
    }
    if (!lastShown || fresh.has(lastShown) || photoTime(last) < photoTime(lastShown)) break;
  }
  return fresh;
}

/** Whether nothing has changed at the top of a list. */
export const beginsWith = (held: AlbumPhoto[], photos: AlbumPhoto[]): boolean =>
  photos.every((photo, at) => held[at] !== undefined && isSameAlbumPhoto(held[at], photo));

/** Leaves the records that an answer only repeats: then nobody has to draw them again. */
export function keepUnchanged(held: AlbumPhoto[]): (photo: AlbumPhoto) => AlbumPhoto {
  const byKey = new Map(held.map(photo => [photo.key, photo]));
  return photo => {
    const old = byKey.get(photo.key);
    return old && isSameAlbumPhoto(old, photo) ? old : photo;
  };
}

const photosBehind = (photo: AlbumPhoto, photos: AlbumPhoto[]): AlbumPhoto[] =>
  photos.slice(photos.findIndex(other => other.key === photo.key) + 1);
