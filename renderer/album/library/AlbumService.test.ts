import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { uploadFile } from '../../../cloud/client/uploadFile';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { harbelFileLibClient } from '../../../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { openTestDrive } from '../../../e2e/testDrive';
import { createRequestService } from '../../foundation/request/RequestService';
import { albumActions } from '../albumSlice';
import { AlbumApi } from './AlbumApi';
import { AlbumLocalStore } from './AlbumLocalStore';
import { AlbumService } from './AlbumService';
import { mapAlbumPhoto } from './mapAlbums';
import { UploadedPhotos } from './UploadedPhotos';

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
    const { apiClient, store, ipc } = drive.start();
    const service = new AlbumService({
      api: new AlbumApi({ request: createRequestService({ apiClient }) }),
      store,
      snapshots: new AlbumLocalStore({ ipc, uid }),
    });
    const shown = () => store.getState().album;
    return { service, store, shown };
  };
  return { drive, album, inLibrary, inAlbum, openPage, holdUp: drive.holdUp };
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

/** Each answers what must not be seen any more. */
const changes: Record<string, (library: Library, page: Page) => Promise<string[]>> = {
  async 'five photos are deleted'({ drive, inAlbum }, { service }) {
    const file_list = (await inAlbum()).slice(20, 25);
    await drive.user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list: [], file_list });
    service.removePhotosLocal(file_list.map(photo => photo.file_id));
    return namesOf(file_list);
  },
  async 'three photos are uploaded'({ drive }, { service }) {
    for (const name of ['1.jpg', '2.jpg', '3.jpg'])
      await uploadFile(drive.user, { folder: drive.user.main, name, content: Buffer.from(name) });
    void service.catchUp();
    return [];
  },
  async 'photos leave the album'({ album, inAlbum }, { service }) {
    const photos = (await inAlbum()).slice(10, 13).map(photo => ({
      fileId: photo.file_id,
      pdirKey: photo.pdir_key,
    }));
    await service.movePhotosToGroup(album, 0, photos);
    return [];
  },
};

for (const [what, list] of Object.entries(lists)) {
  for (const [loaded, load] of Object.entries({
    'the next page': list.more,
    'the first page': list.refresh,
    'a comparison': list.open,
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
        const gone = await change(library, page);
        const seen = () => namesOf(list.shown(page).photos).filter(name => gone.includes(name));
        page.store.subscribe(() => expect(seen()).toEqual([]));
        answer.release();
        await late;
        await expect.poll(() => list.shown(page).loading).toBe(false);

        while (!list.shown(page).finished) await list.more(page);
        expect(namesOf(list.shown(page).photos)).toEqual(namesOf(await list.expected(library)));
      });
    }
  }
}

test('a refused move leaves the photos at their places, and an answer goes to the album that it was asked for', async () => {
  const library = await openLibrary();
  const { drive, album, inAlbum, openPage, holdUp } = library;
  const { service, shown } = openPage();
  await service.loadGroups();
  await service.enterGroup(album);
  await service.loadMorePhotos();
  const before = shown().groupPhotos.photos;

  await drive.refuse('LibBatchMovePicToGroup', 1020, 1);
  const answer = holdUp('LibBatchMovePicToGroup');
  const move = service.movePhotosToGroup(album, 0, before.slice(150, 153));
  expect(shown().groupPhotos.photos).toEqual([...before.slice(0, 150), ...before.slice(153)]);
  await expect.poll(answer.isHeld).toBe(true);
  service.exitGroup();
  await service.enterGroup(0);
  const loose = shown().groupPhotos.photos;
  answer.release();
  await expect(move).rejects.toMatchObject({ code: 'album/list_failed' });
  expect(shown()).toMatchObject({ activeGroupId: 0, groupPhotos: { photos: loose } });

  await service.enterGroup(album);
  expect(shown().groupPhotos.photos).toEqual(before);
  // Both albums are compared with the service again after a failure.
  for (const group of [album, 0]) await service.revalidateGroupPhotos(group);
  await expect.poll(() => shown().groupPhotos.loading).toBe(false);
  const page = holdUp('LibNewPageListGet');
  const late = service.loadMorePhotos();
  await expect.poll(page.isHeld).toBe(true);
  await service.enterGroup(0);
  page.release();
  await late;
  expect(shown().groupPhotos).toMatchObject({ photos: loose, loading: false });
  await service.enterGroup(album);
  expect(namesOf(shown().groupPhotos.photos)).toEqual(namesOf(await inAlbum()));
});

for (const [what, list] of Object.entries(lists)) {
  test(`${what} of the last time show at once, and go on when the service is back`, async () => {
    const library = await openLibrary();
    const first = library.openPage();
    await first.service.loadGroups();
    await list.open(first, library);
    const known = list.shown(first).photos;

    const page = library.openPage();
    await library.drive.refuse(list.command, 1000, 2);
    const opening = list.open(page, library);
    expect(list.shown(page)).toMatchObject({ photos: known, initialized: true, loading: false });
    await opening;
    expect(list.shown(page).error).toBeNull();
    await expect(list.more(page)).rejects.toMatchObject({ code: 'album/list_failed' });
    expect(list.shown(page)).toMatchObject({
      photos: known,
      error: expect.stringMatching(/./),
      loading: false,
    });
    const retry = list.more(page);
    expect(list.shown(page)).toMatchObject({ error: expect.stringMatching(/./), loading: true });
    await retry;
    expect(list.shown(page)).toMatchObject({ photos: { length: 200 }, error: null });

    // A failure counts no more once a newer load has begun.
    await library.drive.refuse(list.command, 1000, 1);
    const answer = library.holdUp(list.command);
    const late = list.more(page);
    await expect.poll(answer.isHeld).toBe(true);
    await list.refresh(page, library);
    answer.release();
    await late;
    expect(list.shown(page)).toMatchObject({ photos: { length: 100 }, error: null, loading: false });

    while (!list.shown(page).finished) await list.more(page);
    for (const askAgain of [list.more, list.open]) {
      await library.drive.refuse(list.command, 1000);
      await expect(list.refresh(page, library)).rejects.toMatchObject({ code: 'album/list_failed' });
      await library.drive.user.control('PUT', 'faults', []);
      const failureAfterwards = async () => {
        await askAgain(page, library);
        return list.shown(page).error;
      };
      await expect.poll(failureAfterwards).toBeNull();
    }
  });
}

test('photos are asked for when somebody looks at them, and only once', async () => {
  const { drive, album, openPage } = await openLibrary();
  await openPage().service.openAllPhotos();
  const { service } = openPage();
  expect(service.prepare()).toHaveLength(100);
  drive.calls.length = 0;
  await service.catchUp();
  expect(drive.calls).toEqual([]);
  await Promise.all([service.enterGroup(album), service.revalidateGroupPhotos(album)]);
  expect(drive.calls.filter(name => name === 'LibNewPageListGet')).toHaveLength(1);
});

test('an album whose first page comes without photos shows those behind it', async () => {
  const { drive, album, openPage } = await openLibrary();
  const { service, shown } = openPage();
  const match = drive.own('LibNewPageListGet');
  await drive.user.control('PUT', 'faults', [{ match, times: 1, fields: { FileItem_items: [] } }]);
  await service.enterGroup(album);
  expect(shown().groupPhotos.photos).toHaveLength(100);
});

for (const { page, fields } of [
  { page: 'an empty page of an album', fields: { FileItem_items: [], finish_flag: 1 } },
  { page: 'a page that names no place to go on from', fields: { finish_flag: 0, server_version: '' } },
]) {
  test(`${page} is the last, also when the service does not say so`, async () => {
    const { drive, album, openPage } = await openLibrary();
    await drive.user.control('PUT', 'faults', [{ match: drive.own('LibNewPageListGet'), fields }]);
    expect(await openPage().service.listGroupPhotosPage(album)).toMatchObject({ finished: true });
  });
}

test('a short album stays at its end, also when the service does not say which page is the last', async () => {
  const { drive, inLibrary, openPage } = await openLibrary();
  const { service, shown } = openPage();
  const { groupId } = await service.createGroup('家');
  await service.movePhotosToGroup(0, groupId, (await inLibrary()).slice(0, 3).map(mapAlbumPhoto));
  const match = drive.own('LibNewPageListGet');
  const untold = { match, fields: { finish_flag: 1 } };
  const placeless = { match, times: 1, fields: { finish_flag: 1, server_version: '' } };
  await drive.user.control('PUT', 'faults', [untold]);
  await service.enterGroup(groupId);
  await service.loadMorePhotos();
  await service.revalidateGroupPhotos(groupId);
  expect(shown().groupPhotos).toMatchObject({ finished: true, photos: { length: 3 } });

  // Nor does it go back when nothing tells how many photos there are.
  const uncounted = { match: drive.own('LibGetPicGroup'), retcode: 1000 };
  await drive.user.control('PUT', 'faults', [{ ...untold, times: 1 }, placeless, untold, uncounted]);
  const next = openPage();
  await next.service.enterGroup(groupId);
  while (!next.shown().groupPhotos.finished) await next.service.loadMorePhotos();
  await wait(200);
  expect(next.shown().groupPhotos.finished).toBe(true);
});

test.each([
  ['nothing is missing at the end', 0],
  ['nothing is missing at the end when the albums can not be asked for once', 1],
])('what changes elsewhere moves nothing on the screen, and %s', async (_, refusals) => {
  const { drive, inLibrary, openPage } = await openLibrary();
  const { service, shown } = openPage();
  const photos = () => shown().allPhotos.photos;
  await service.loadGroups();
  await service.openAllPhotos();
  for (let page = 2; page <= 3; page += 1) await service.loadMoreAllPhotos();
  service.noteLastShownPhoto('all', photos()[220]);
  const before = photos();

  await uploadFile(drive.user, { folder: drive.user.main, name: 'new.jpg', content: Buffer.from('new') });
  drive.calls.length = 0;
  await service.catchUp();
  expect(photos()).toEqual([expect.objectContaining({ filename: 'new.jpg' }), ...before]);
  expect(drive.calls.filter(name => name === 'LibPageListGet')).toHaveLength(1);

  // Deep in the list, where no first page tells of it, so that the next page begins too far on.
  const file_list = (await inLibrary()).slice(250, 255);
  await drive.user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list: [], file_list });
  if (refusals) await drive.refuse('LibGetPicGroup', 1000, refusals);
  while (!shown().allPhotos.finished) await service.loadMoreAllPhotos();
  await expect.poll(() => shown().allPhotos.finished).toBe(false);
  expect(photos()[220]).toBe(before[219]);
  while (!shown().allPhotos.finished) await service.loadMoreAllPhotos();
  expect(namesOf(photos())).toEqual(namesOf(await inLibrary()));
});

test('a photo that was deleted elsewhere vanishes, also when an older one has come meanwhile', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { drive, inLibrary, openPage } = await openLibrary();
  const { user } = drive;
  const page = openPage();
  await page.service.loadGroups();
  for (const { place, next } of [
    { place: 150, next: () => page }, // in the album
    { place: 320, next: () => page }, // in none, as is the one that comes
    { place: 150, next: openPage },
  ]) {
    await page.service.openAllPhotos();
    while (!page.shown().allPhotos.finished) await page.service.loadMoreAllPhotos();
    const file_list = (await inLibrary()).slice(place, place + 1);
    await user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list: [], file_list });
    const old = sharp({ create: { width: 1, height: 1, channels: 3, background: 'teal' } });
    const content = await old
      .withExif({ IFD2: { DateTimeOriginal: '1999:01:01 08:00:00' } })
      .jpeg()
      .toBuffer();
    await uploadFile(user, { folder: user.main, name: 'old.jpg', content });

    // An answer about the albums serves for some seconds.
    vi.setSystemTime(Date.now() + 5000);
    const { service, shown } = next();
    await service.openAllPhotos();
    const { photos } = shown().allPhotos;
    expect(namesOf(photos)).toEqual(namesOf(await inLibrary()).slice(0, photos.length));
  }
});

test('albums show, and at once the next time, where the service leaves out what is zero and writes flags as numbers', async () => {
  const { drive, openPage } = await openLibrary();
  const groups = [{ group_name: '未分组', pic_count: 3, top_flag: 1 }];
  await drive.user.control('PUT', 'faults', [{ match: drive.own('LibGetPicGroup'), fields: { groups } }]);
  await openPage().service.loadGroups();
  const { service, shown } = openPage();
  service.prepare();
  expect(shown().groups).toMatchObject([{ groupId: 0, totalCount: 3 }]);
});

test('photos of which the service names no folder show in their album all the same', async () => {
  const { drive, album, openPage } = await openLibrary();
  const { service, shown } = openPage();
  await drive.user.control('PUT', 'faults', [
    { match: drive.own('LibNewPageListGet'), fields: { pdir_key: null } },
  ]);
  await service.enterGroup(album);
  expect(shown().groupPhotos.photos).toHaveLength(100);
});

test('albums change at once, and change back when the service refuses', async () => {
  const { drive, album, inAlbum, openPage } = await openLibrary();
  const { service, shown } = openPage();
  await service.loadGroups();
  const { groupId: other } = await service.createGroup('家');
  await service.enterGroup(album);
  const photo = shown().groupPhotos.photos[7]!;
  const before = shown().groups;
  const edits = [
    {
      command: 'LibModPicGroup',
      edit: () => service.renameGroup(album, '旅行', '远行'),
      code: 'album/group_rename_failed',
      after: [{ groupName: '未分组' }, { groupName: '远行' }, { groupName: '家' }],
    },
    {
      command: 'LibSetGroupCover',
      edit: () => service.setGroupCover(album, { ...photo, thumbUrl: 'cover' }),
      code: 'album/list_failed',
      after: [{}, { coverUrl: 'cover' }, {}],
    },
    {
      command: 'LibDeletePicGroup',
      edit: () => service.deleteGroup(album, '远行'),
      code: 'album/group_delete_failed',
      after: [{ groupId: 0 }, { groupId: other }],
    },
  ];
  for (const { command, edit, code, after } of edits) {
    await drive.refuse(command, 1088, 1);
    const refused = edit();
    expect(shown().groups).toMatchObject(after);
    await expect(refused).rejects.toMatchObject({ code, message: expect.stringMatching(/./) });
    expect(shown().groups).toEqual(before);
  }
  for (const { edit, after } of edits) {
    await edit();
    expect(shown().groups).toMatchObject(after);
  }
  expect(await inAlbum(0)).toHaveLength(350);
  await drive.refuse('LibGetPicGroup', 1000);
  await service.createGroup('友');
  const names = () => shown().groups.map(group => group.groupName);
  expect(names()).toEqual(['未分组', '家', '友']);
  await drive.loseAnswer('LibCreatePicGroup');
  expect(await service.createGroup('海')).toMatchObject({ groupName: '海' });
  expect(names()).toEqual(['未分组', '家', '友', '海']);
});

test('what was done shows also when its answer gets lost', async () => {
  const { drive, album, inAlbum, openPage } = await openLibrary();
  const { service, shown } = openPage();
  await service.loadGroups();
  await service.enterGroup(album);
  await service.loadMorePhotos();
  await drive.loseAnswer('LibBatchMovePicToGroup');
  await service.movePhotosToGroup(album, 0, shown().groupPhotos.photos.slice(150, 153));
  expect(namesOf(shown().groupPhotos.photos)).toEqual(namesOf(await inAlbum()).slice(0, 197));
  for (const [command, act, groups] of [
    ['LibModPicGroup', () => service.renameGroup(album, '旅行', '远行'), [{}, { groupName: '远行' }]],
    ['LibDeletePicGroup', () => service.deleteGroup(album, '远行'), [{ totalCount: 350 }]],
  ] as const) {
    await drive.loseAnswer(command);
    await act();
    expect(shown().groups).toMatchObject(groups);
  }
});

test('photos show in their new album also when the service lists them there late', async () => {
  const { drive, album, openPage } = await openLibrary();
  const { service, shown } = openPage();
  const { groupId } = await service.createGroup('家');
  await service.enterGroup(album);
  const photos = shown().groupPhotos.photos.slice(0, 3);
  await service.enterGroup(groupId);
  const match = drive.own('LibNewPageListGet');
  await drive.user.control('PUT', 'faults', [{ match, fields: { FileItem_items: [] } }]);
  await service.movePhotosToGroup(album, groupId, photos);
  await expect.poll(() => shown().groupPhotos.loading).toBe(false);
  await drive.user.control('PUT', 'faults', []);
  await expect.poll(() => shown().groupPhotos.photos, { timeout: 10_000 }).toHaveLength(3);
});

test('when all photos on the screen have moved, the older ones of the album take their place at once', async () => {
  const { album, openPage } = await openLibrary();
  const { service, shown } = openPage();
  await service.enterGroup(album);
  // Without the later look at what has come of the move.
  vi.spyOn(service, 'catchUp').mockResolvedValue();
  await service.movePhotosToGroup(album, 0, shown().groupPhotos.photos);
  await expect.poll(() => shown().groupPhotos.photos).toHaveLength(100);
});

test.each([
  ['photos move', 'LibBatchMovePicToGroup', 0],
  ['an album is made', 'LibCreatePicGroup', 1],
])('a sign-out while %s ends the look at what has come of it', async (_, command, reads) => {
  const { album, openPage, holdUp } = await openLibrary();
  const { service, store, shown } = openPage();
  await service.loadGroups();
  await service.enterGroup(album);
  const answer = holdUp(command);
  const work = reads
    ? service.createGroup('家')
    : service.movePhotosToGroup(album, 0, shown().groupPhotos.photos);
  await expect.poll(answer.isHeld).toBe(true);
  service.dispose();
  store.dispatch(albumActions.reset());
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const snapshots = vi.spyOn(AlbumLocalStore.prototype, 'getSnapshot');
  onTestFinished(() => snapshots.mockRestore());
  answer.release();
  await work;
  expect(snapshots).toHaveBeenCalledTimes(reads);
  expect(vi.getTimerCount()).toBe(0);
});

test('uploaded photos join their album, also beside others that were uploaded before and are in it already', async () => {
  const { album, inLibrary, inAlbum, openPage } = await openLibrary();
  const uploaded = new UploadedPhotos({ album: openPage().service, transfers: { underWay: [] } });
  onTestFinished(() => uploaded.dispose());
  // The first ten of them are in no album.
  for (const { file_id: fileId, pdir_key: pdirKey } of (await inLibrary()).slice(40, 100))
    uploaded.add(album, { fileId, pdirKey }, false);
  await uploaded.join();
  expect(await inAlbum()).toHaveLength(260);
});
