import type { AlbumApi } from './AlbumApi';
import { mapAlbumPhoto } from './mapAlbums';
import type { PhotoSource } from './PhotoLoader';
import { countsOf } from './photoCounts';

const count = 100;
/** By the day on which they were taken. */
const sortType = 3;
const libId = 2;

/** Every photo of the library. */
export const allPhotosOf = (api: AlbumApi): PhotoSource => ({
  scope: 'all',
  keptCount: 500,
  async read(loaded) {
    const { items, hasMore } = await api.listAll({ offset: loaded?.offset ?? 0, count, sortType });
    return { items: items.map(mapAlbumPhoto), finished: !hasMore, serverVersion: '' };
  },
  async at(offset) {
    const { items } = await api.listAll({ offset, count: 1, sortType });
    return items.map(mapAlbumPhoto)[0];
  },
  countsIn: countsOf,
});

export const groupPhotosOf = (api: AlbumApi, groupId: number): PhotoSource => ({
  scope: `group:${groupId}`,
  keptCount: 100,
  read: loaded => readGroupPage(api, groupId, loaded?.serverVersion),
  countsIn: groups => groups.find(group => group.groupId === groupId)?.totalCount.toString(),
});

export async function readGroupPage(api: AlbumApi, groupId: number, localVersion = '') {
  const query = { libId, groupId, sortType, localVersion, count, isDescOrder: true };
  const { items, finishFlag, serverVersion } = await api.listPhotos(query);
  // Behind an empty page nothing follows, whether or not the service says so. Without a place to go on from, the first page
  // would come again.
  const finished = finishFlag || !items.length || !serverVersion;
  return { items: items.map(mapAlbumPhoto), finished, serverVersion };
}
