import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { uploadFile } from '../../../cloud/uploadFile';
import { harbelFileLibClient } from '../../../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { openTestDrive } from '../../../e2e/testDrive';
import { createRequestService } from '../../foundation/request/RequestService';
import { AlbumApi } from './AlbumApi';
import { AlbumLocalStore } from './AlbumLocalStore';
import { AlbumService } from './AlbumService';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterEach(() => cloud.client().control('POST', 'reset'));
afterAll(() => cloud.stop());

const { LibCreatePicGroup, LibNewPageListGet, LibPageListGet, LibBatchMovePicToGroup } = harbelFileLibClient;

/** An account with 350 photos, of which 250 are in an album, and pages that show them. */
async function openLibrary() {
  const drive = await openTestDrive(cloud);
  const { user } = drive;
  const uid = user.cookies.get('uid')!;
  await user.control('POST', 'fill', { uid, path: '/照片', files: 350, ending: 'jpg' });
  const { group_id: album } = await user.call(LibCreatePicGroup, { group_name: '旅行' });

  const order = { lib_id: 2, sort_type: 3 };
  const inLibrary = async () =>
    (await user.call(LibPageListGet, { ...order, offset: 0, count: 1000, group_id: 0 })).FileItem_items;
  const inAlbum = async (group_id = album) => {
    const request = { ...order, group_id, is_desc_order: true, count: 1000, local_version: '' };
    return (await user.call(LibNewPageListGet, request)).FileItem_items;
  };
  const items = (await inLibrary()).slice(50, 300);
  await user.call(LibBatchMovePicToGroup, { src_group_id: 0, dst_group_id: album, items });

  const openPage = () => {
    const { apiClient, store, ipc, disk } = drive.start();
    const service = new AlbumService({
      api: new AlbumApi({ request: createRequestService({ apiClient }) }),
      store,
      snapshots: new AlbumLocalStore({ ipc, uid }),
    });
    const shown = () => store.getState().album;
    return { service, shown, disk };
  };
  /** Holds up the next answer to the command. */
  const holdUp = (name: string) => {
    let release = () => {};
    const gate = new Promise<void>(resolve => {
      release = resolve;
    });
    let isHeld = false;
    drive.afterCall = command => {
      if (command !== name || isHeld) return;
      isHeld = true;
      return gate;
    };
    return { release, isHeld: () => isHeld };
  };
  return { drive, album, inLibrary, inAlbum, openPage, holdUp };
}

type Library = Awaited<ReturnType<typeof openLibrary>>;
type Page = ReturnType<Library['openPage']>;

const namesOf = (photos: { filename: string }[]) => photos.map(photo => photo.filename);

const lists = {
  'all photos': {
    command: 'LibPageListGet',
    open: ({ service }: Page) => service.openAllPhotos(),
    refresh: ({ service }: Page) => service.refreshAllPhotos(),
    more: ({ service }: Page) => service.loadMoreAllPhotos(),
    shown: ({ shown }: Page) => shown().allPhotos,
    expected: (library: Library) => library.inLibrary(),
  },
  'an album': {
    command: 'LibNewPageListGet',
    open: ({ service }: Page, { album }: Library) => service.enterGroup(album),
    refresh: ({ service }: Page, { album }: Library) => service.refreshGroupPhotos(album),
    more: ({ service }: Page) => service.loadMorePhotos(),
    shown: ({ shown }: Page) => shown().groupPhotos,
    expected: (library: Library) => library.inAlbum(),
  },
};

const changes: Record<string, (library: Library, page: Page) => Promise<unknown>> = {
  async 'five photos are deleted'({ drive, inAlbum }, { service }) {
    const file_list = (await inAlbum()).slice(20, 25);
    await drive.user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list: [], file_list });
    service.removePhotosLocal(file_list.map(photo => photo.file_id));
  },
  async 'three photos are uploaded'({ drive }, { service }) {
    for (const name of ['1.jpg', '2.jpg', '3.jpg'])
      await uploadFile(drive.user, { folder: drive.user.main, name, content: Buffer.from(name) });
    void service.handleUploadCompleted();
  },
  async 'photos leave the album'({ album, inAlbum }, { service }) {
    const photos = (await inAlbum()).slice(10, 13).map(photo => ({
      fileId: photo.file_id,
      pdirKey: photo.pdir_key,
    }));
    await service.movePhotosToGroup(album, 0, photos);
  },
};

for (const [what, list] of Object.entries(lists)) {
  for (const [loaded, load] of Object.entries({
    'the next page': list.more,
    'the first page': list.refresh,
  })) {
    for (const [happens, change] of Object.entries(changes)) {
      test(`${what} are as the service has them when ${happens} while ${loaded} is on its way`, async () => {
        const library = await openLibrary();
        const page = library.openPage();
        await page.service.loadGroups();
        await list.open(page, library);
        const answer = library.holdUp(list.command);
        const late = load(page, library);
        await expect.poll(answer.isHeld).toBe(true);
        await change(library, page);
        answer.release();
        await late;
        await expect.poll(() => list.shown(page).loading).toBe(false);

        while (!list.shown(page).finished) await list.more(page);
        expect(namesOf(list.shown(page).photos)).toEqual(namesOf(await list.expected(library)));
      });
    }
  }
}
