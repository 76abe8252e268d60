import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import type { CloudClient } from './client/CloudClient';
import { startTestCloud, type TestCloud } from './testCloud';

const { DiskDirFileInfoList, DiskFileDocDownloadAbs, DiskValdrenDocsOpen } = harbelOrdiskClient;

let cloud: TestCloud;
let user: CloudClient;
let folder: string;
beforeAll(async () => {
  cloud = await startTestCloud();
  user = await cloud.user();
  folder = await user.fill('/Kinds', 0, { kinds: true });
});
afterAll(() => cloud.stop());

async function fileNamed(name: string) {
  const asked = { dir_key: folder, load_type: 1, get_abstract_url: true } as const;
  const { FileItem_items } = await user.call(DiskDirFileInfoList, asked);
  return FileItem_items.find(({ filename }) => filename === name)!;
}

async function previewOf(name: string) {
  const { file_id, pdir_key } = await fileNamed(name);
  const asked = { file_type: 3, pdir_key, file_id, filename: name, result_type: 1 };
  const { preview_url = '', cookie_name, cookie } = await user.call(DiskFileDocDownloadAbs, asked);
  return { url: preview_url, headers: cookie_name ? { cookie: `${cookie_name}=${cookie}` } : {} };
}

test.each([
  { name: '手机照片.jpg', size: 256, type: 'image/webp', width: 192, height: 256 },
  { name: '手机照片.jpg', size: 1600, type: 'image/webp', width: 900, height: 1200 },
  { name: '12000 × 9000.jpg', size: 1600, type: 'image/webp', width: 1600, height: 1200 },
  { name: '照片.heic', size: 1600, type: 'image/webp', width: 1200, height: 900 },
  { name: '图.svg', size: 1600, type: 'image/webp', width: 1600, height: 1200 },
  { name: '动图.gif', size: 1600, type: 'image/gif', width: 240, height: 180 },
  { name: '图.bmp', size: 256, type: 'image/bmp' },
])('$name comes as a picture of at most $size pixels', async ({ name, size, type, ...sides }) => {
  const { thumb_url = '' } = await fileNamed(name);
  const reply = await user.ask(`${thumb_url}?size=${size}`);
  expect(reply.headers).toMatchObject({ 'content-type': type, 'x-content-type-options': 'nosniff' });
  if (sides.width) expect(await sharp(reply.bytes).metadata()).toMatchObject(sides);
  const { headers, bytes } = await user.ask(`${thumb_url}?size=${size}`);
  expect({ type: headers['content-type'], bytes }, 'from then on').toEqual({ type, bytes: reply.bytes });
});

test('a text comes as nothing but text, whatever it holds', async () => {
  const { url } = await previewOf('网页.html');
  const { headers, body } = await cloud.client().ask(url);
  expect(headers).toMatchObject({
    'content-type': 'text/plain; charset=utf-8',
    'x-content-type-options': 'nosniff',
  });
  expect(body).toContain('<script>');
});

test('the page of a document wants its cookie, and dies with its address', async () => {
  const { url, headers } = await previewOf('中文.pdf');
  const stranger = cloud.client();
  const statusOf = async (address: string, more = {}) =>
    (await stranger.ask(address, { headers: more })).status;
  const file = url.replace('/page/', '/file/');
  expect([await statusOf(url), await statusOf(file)]).toEqual([403, 403]);
  expect([await statusOf(url, headers), await statusOf(file, headers)]).toEqual([200, 200]);
  expect(await statusOf(file, { ...headers, range: 'bytes=0-9' })).toBe(206);
  await user.control('POST', 'expire-links');
  expect([await statusOf(url, headers), await statusOf(file, headers)]).toEqual([403, 403]);
});

test('an online document signs a browser in once', async () => {
  const { file_id, pdir_key } = await fileNamed('在线表格');
  const { http_open_url = '' } = await user.call(DiskValdrenDocsOpen, { file_id, pdir_key });
  const browser = cloud.client();
  const { headers } = await browser.ask(http_open_url);
  expect((await browser.ask(headers.location!)).status).toBe(200);
  const other = cloud.client();
  await other.ask(http_open_url);
  expect((await other.ask(headers.location!)).status).toBe(401);
});

test('the page of documents gives away no other files', async () => {
  const { origin } = new URL((await previewOf('中文.pdf')).url);
  expect((await user.ask(`${origin}/pages/document.js`)).status).toBe(200);
  expect((await user.ask(`${origin}/pages/..%2findex.ts`)).status).toBe(404);
});
