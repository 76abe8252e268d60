import { constants, generateKeyPairSync, hash, privateDecrypt } from 'node:crypto';
import { expect, test } from 'vitest';
import { viewerImageUrl } from '../../foundation/helpers/thumbUrl';
import { SafeBoxApi } from './SafeBoxApi';
import { sealPassword } from './safeKey';

/** Answers the same to every command, and tells what was sent. */
function apiAnswering(answer: object) {
  const sent: unknown[] = [];
  const request = {
    async webapp({ data }: { data?: object }) {
      sent.push(data);
      return answer as never;
    },
  };
  return { api: new SafeBoxApi(request), sent };
}

test('a password leaves the page bound to the account and to the time, and readable for the service alone', async () => {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const pem = publicKey.export({ type: 'spki', format: 'pem' }).toString();
  const sealed = await sealPassword('密码 1', { publicKey: pem, uid: '10001', now: 1_700_000_000_999 });
  const key = { key: privateKey, padding: constants.RSA_NO_PADDING };
  const block = privateDecrypt(key, Buffer.from(sealed, 'hex'));
  const digest = hash('sha1', '密码 110001');
  expect(block.subarray(block.indexOf(0, 1) + 1).toString()).toBe(
    `{"password":"${digest}","uin":"10001","time":"1700000000"}`,
  );
});

const listed = (file: object) => ({
  safe_rsp: { dir_list: [{ file_list: [{ file_id: 'f', filename: 'a.PNG', ...file }], dir_list: [] }] },
});

test.for([
  { when: 'names its folder', file: { pdir_key: 'p' }, item: { parentKey: 'p', fileType: 'png' } },
  { when: 'names none', file: { pdir_key: '' }, item: { parentKey: 'box' } },
  {
    when: 'has a picture',
    file: { abstract_url: 'https://a.b/c?size=64' },
    item: { thumbUrl: 'https://a.b/c?size=64#private' },
  },
  {
    when: 'has an empty picture',
    file: { thumb_url: '', abstract_url: 'https://a.b/c' },
    item: { thumbUrl: undefined },
  },
  {
    when: 'is an online document',
    file: { ext_info: { valdren_docs_info: { raw_doc_url: '//a.b/sheet/1' } } },
    item: { fileType: 'valdren_sheet' },
  },
])('a file that $when', async ({ file, item }) => {
  const { api } = apiAnswering(listed(file));
  const page = await api.listDir('token', { dirKey: 'box', pdirKey: '', start: 0 });
  expect(page).toMatchObject({ items: [{ key: 'f', isDir: false, ...item }] });
});

test.for([
  ['https://a.b/c?size=64#private', 'https://a.b/c?size=1600#private'],
  ['https://a.b/c#private', 'https://a.b/c?size=1600#private'],
  ['https://a.b/c?d=e#private', 'https://a.b/c?d=e&size=1600#private'],
])('the large picture of %s is private, too', ([small, large]) => {
  expect(viewerImageUrl(small)).toBe(large);
});

const server = { server_name: 'a.b', encode_url: 'c' };

test.for([
  { when: 'an address', entry: { https_download_url: 'https://d/e.f', ...server }, url: 'https://d/e.f' },
  { when: 'an older address', entry: { download_url: 'http://d', ...server }, url: 'http://d' },
  {
    when: 'an empty address and a server',
    entry: { https_download_url: '', download_url: 'http://d', ...server },
    url: 'https://a.b/krn_handler/c',
  },
  { when: 'a server without a path', entry: { server_name: 'a.b' }, url: undefined },
  { when: 'a refusal', entry: { retcode: 1020, download_url: 'http://d' }, url: undefined },
])('the link of a file with $when', async ({ entry, url }) => {
  const { api } = apiAnswering({ safe_rsp: { file_list: [entry] } });
  const { link } = await api.getDownloadLink('token', { pdirKey: 'box', fileId: 'f' });
  expect(link).toEqual(url && expect.objectContaining({ downloadUrl: url, fileName: '' }));
});

const proof = { verifyId: 'id', verifyCode: 'code' };
const wireProof = { verify_id: 'id', verify_code: 'code' };

test.for([
  { strategy: { kind: 'phone', ...proof } as const, sent: { verify_type: 3, phone_item: wireProof } },
  { strategy: { kind: 'mail', ...proof } as const, sent: { verify_type: 2, mail_item: wireProof } },
  {
    strategy: { kind: 'questions' as const, items: [{ stepId: 1, quesId: 5, answer: 'a' }] },
    sent: { verify_type: 1, items: [{ step_id: 1, ques_id: 5, answer: 'a' }] },
  },
])('a recovery by $strategy.kind', async ({ strategy, sent }) => {
  const { api, sent: all } = apiAnswering({});
  await api.setPassword({ safeKey: 'key', strategy });
  expect(all).toEqual([{ safe_key: 'key', safe_strategy: sent }]);
});

test('an item goes with its own kind, and a move into a locked box names neither token nor folder', async () => {
  const { api, sent } = apiAnswering({});
  const items = [
    { key: 'f', name: 'a.txt', isDir: false, parentKey: 'p' },
    { key: 'd', name: 'b', isDir: true, parentKey: 'q' },
  ];
  await api.moveIn({ items, dstDirKey: '', safeToken: '' });
  expect(sent).toEqual([
    {
      dir_list: [{ dir_key: 'd', dir_name: '', pdir_key: 'q', ppdir_key: '' }],
      file_list: [{ file_id: 'f', filename: '', pdir_key: 'p', ppdir_key: '' }],
      file_exist_option: 2,
    },
  ]);
});
