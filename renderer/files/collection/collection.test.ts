import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { makeAnswer, readAnswer } from '../../../common/wire/envelope';
import { openTestDrive } from '../../../e2e/testDrive';
import { createRequestService } from '../../foundation/request/RequestService';
import { CollectionApi } from './CollectionApi';
import { CollectionService } from './CollectionService';
import type {} from './collectionSlice';
import { mapCollectionItem } from './mapCollectionItem';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const picture = { name: '港口.jpg', uri: 'https://pictures/1', size: 7 };

test.each([
  { type: 1, summary: { text_summary: { brief: '一句话' } }, item: { kind: 'text', title: '一句话' } },
  {
    type: 2,
    summary: { link_summary: { uri: 'https://a' } },
    item: { title: 'https://a', uri: 'https://a' },
  },
  { type: 2, summary: { link_summary: { title: '', uri: 'https://a' } }, item: { title: '未命名链接' } },
  {
    type: 3,
    summary: { gallery_summary: { notes: '', pic_list: [picture] } },
    item: { kind: 'gallery', title: '港口.jpg', thumbUrl: 'https://pictures/1', size: 7 },
  },
  { type: 3, summary: { gallery_summary: { pic_list: [] } }, item: { title: '图片收藏', size: 0 } },
  {
    type: 4,
    summary: { audio_summary: { note: '备忘', duration: 9 } },
    item: { title: '备忘', durationMs: 9 },
  },
  {
    type: 5,
    summary: { video_summary: { title: '船', snapshot: 's', url: 'u', size: 8, duration: 3 } },
    item: { kind: 'video', title: '船', thumbUrl: 's', uri: 'u', size: 8, durationMs: 3 },
  },
  {
    type: 6,
    summary: { file_summary: { file_info: { name: 'a.pdf', size: 5 } } },
    item: { title: 'a.pdf', size: 5 },
  },
  { type: 7, summary: { location_summary: { address: '码头 1 号' } }, item: { title: '码头 1 号' } },
  { type: 8, summary: { rich_media_summary: { sub_title: '副题' } }, item: { title: '副题' } },
  { type: 9, summary: undefined, item: { kind: 'unknown', title: '文本收藏', id: '', collectTime: 0 } },
])('an entry of type $type with $summary is shown as $item', ({ type, summary, item }) =>
  expect(mapCollectionItem({ type, summary })).toMatchObject(item),
);

test.each(['Collection_items', 'collection_list'])('an entry of "%s" may have no summary', async name => {
  const answer = makeAnswer('GetCollectionList', { [name]: [{ cid: '1', type: 1, summary: null }] });
  const webapp = async () => (readAnswer('GetCollectionList', answer) as { data: object }).data;
  const { rawItems } = await new CollectionApi({ webapp } as never).listCollections({ count: 20, offset: 0 });
  expect(rawItems.map(mapCollectionItem)).toMatchObject([{ id: '1', title: '文本收藏' }]);
});

test('the list ends with the first short page, and pages of a list that began anew are dropped', async () => {
  const drive = await openTestDrive(cloud);
  const entries = Array.from({ length: 40 }, (_, at) => ({ cid: String(at), type: 1, summary: {} }));
  await drive.user.control('PUT', 'collection', entries);
  const { apiClient, store } = drive.start();
  const api = new CollectionApi(createRequestService({ apiClient }));
  const collection = new CollectionService({ api, store });
  const list = () => store.getState().collection;

  await collection.loadCollections();
  const late = collection.loadMore();
  expect(await collection.loadMore(), 'while a page is on its way').toEqual([]);
  await Promise.all([collection.loadCollections(), late]);
  expect(list()).toMatchObject({ finished: false, loading: false, offset: 20, items: { length: 20 } });

  await drive.refuse('GetCollectionList', 1000, 1);
  await expect(collection.loadMore()).rejects.toMatchObject({ code: 'collection/list_failed' });
  expect(list()).toMatchObject({ error: '收藏列表请求失败', loading: false, items: { length: 20 } });
  await collection.loadMore();
  await collection.loadMore();
  expect(list()).toMatchObject({ error: null, finished: true, items: { length: 40 } });
});
