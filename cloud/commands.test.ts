import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { makeRequest } from '../common/wire/envelope';
import { harbelCloudConfig } from '../common/wire/harbelCloudConfig';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { harbelPwd } from '../common/wire/harbelPwd';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import type { LoggedRequest } from './control/RequestLog';
import { demo, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
let user: CloudClient;
beforeAll(async () => {
  cloud = await startTestCloud();
  user = await cloud.user(demo);
});
afterAll(() => cloud.stop());
beforeEach(() => user.control('POST', 'reset'));

const { DiskUserInfoGet } = harbelOrdiskClient;
const address = '/webapp/json/harbelOrdiskClient/DiskUserInfoGet?g_tk=1';

test('a caller learns of the first check that fails', async () => {
  const stranger = cloud.client();
  const ask = async (client: CloudClient, path: string, body: unknown) =>
    JSON.parse((await client.ask(path, { method: 'POST', body })).body).data.rsp_header.retcode;
  const request = (cmd: number) => makeRequest('DiskUserInfoGet', { cmd, uin: '', appid: 1 }, {});
  await user.control('PUT', 'limits', { name: 'DiskUserInfoGet', calls: 1, seconds: 60 });

  expect(await ask(stranger, '/webapp/json/harbelOrdiskClient/Nothing', {})).toBe(190042);
  expect(await ask(stranger, address, {})).toBe(199004);
  expect(await ask(stranger, address, request(1))).toBe(199004);
  expect(await ask(stranger, address, request(2201))).toBe(190011);
  expect(await ask(user, address, request(2201))).toBe(0);
  expect(await ask(user, address, request(2201))).toBe(190054);
  await user.control('PUT', 'faults', [{ match: { path: '/webapp/' }, retcode: 1059 }]);
  expect(await ask(stranger, '/webapp/json/harbelOrdiskClient/Nothing', {})).toBe(1059);

  const log = (await user.control('GET', 'log')) as LoggedRequest[];
  expect(log.map(({ code }) => code)).toEqual([190042, 199004, 199004, 190011, 0, 190054, 1059]);
  expect(log.filter(entry => entry.unknown)).toHaveLength(1);
  expect(log[4]).toMatchObject({
    command: 'harbelOrdiskClient/DiskUserInfoGet',
    account: '700001',
    g_tk: '1',
  });
  expect(JSON.stringify(log)).not.toContain(user.cookies.get('uid_key'));
});

test('a command with fields of the wrong kind is malformed, not a failure of the cloud', async () => {
  const dir_key = { $: 1 } as unknown as string;
  await expect(user.call(harbelOrdiskClient.DiskDirFileInfoList, { dir_key, load_type: 1 })).rejects.toThrow(
    '199004',
  );
});

test('faults spoil the requests that they match', async () => {
  const call = () => user.call(DiskUserInfoGet, {});
  await user.control('PUT', 'faults', [
    { match: { name: 'DiskUserInfoGet', uid: '1' }, drop: true },
    { match: { name: 'DiskUserInfoGet' }, times: 1, drop: true },
    { match: { name: 'DiskUserInfoGet' }, times: 1, status: 503 },
    { match: { name: 'DiskUserInfoGet' }, times: 1, retcode: 190054, form: 'top' },
    { match: { name: 'DiskUserInfoGet' }, times: 1, retcode: 1024, form: 'data' },
    { match: { name: 'DiskUserInfoGet' }, times: 1, delayMs: 100 },
  ]);
  await expect(call()).rejects.toThrow('socket hang up');
  expect((await user.ask(address, { method: 'POST', body: {} })).status).toBe(503);
  await expect(call()).rejects.toMatchObject({ code: 190054 });
  await expect(call()).rejects.toMatchObject({ code: 1024 });
  const started = Date.now();
  await call();
  expect(Date.now() - started).toBeGreaterThanOrEqual(99);

  await expect(user.control('PUT', 'faults', [{ hang: true, drop: true }])).rejects.toThrow('at most one');
});

test('a fault can spoil the answer after the work is done', async () => {
  const match = { name: 'DiskDirCreate' };
  await user.control('PUT', 'faults', [
    { match, times: 1, after: true },
    { match, times: 1, after: true, retcode: 1000 },
    { match, times: 1, drop: true },
  ]);
  const { main_dir_key: dir_key } = await user.call(DiskUserInfoGet, {});
  const create = (name: string) => createFolder(user, dir_key, name);
  await expect(create('已建 1')).rejects.toThrow('socket hang up');
  await expect(create('已建 2')).rejects.toMatchObject({ code: 1000 });
  await expect(create('未建')).rejects.toThrow('socket hang up');

  const { DirItem_items } = await user.call(harbelOrdiskClient.DiskDirFileInfoList, {
    dir_key,
    load_type: 1,
  });
  const made = DirItem_items.map(({ dir_name }) => dir_name).filter(name => /[已未]建/.test(name));
  expect(made.sort()).toEqual(['已建 1', '已建 2']);
});

test('what a fault holds back is done when nobody waits for it any more', async () => {
  const { main_dir_key } = await user.call(DiskUserInfoGet, {});
  const fault = { match: { name: 'DiskDirCreate' }, anyway: true, held: true };
  await user.control('PUT', 'faults', [fault]);
  const impatient = await cloud.user(demo);
  const asked = createFolder(impatient, main_dir_key, '晚到').catch(({ message }) => message);
  const log = async () => (await user.control('GET', 'log')) as LoggedRequest[];
  await expect.poll(async () => (await log()).some(({ fault, received }) => fault && received)).toBe(true);
  impatient.close();
  expect(await asked).toBe('socket hang up');
  const folders = async () => {
    const { DirItem_items } = await user.call(harbelOrdiskClient.DiskDirFileInfoList, {
      dir_key: main_dir_key,
      load_type: 1,
    });
    return DirItem_items.map(({ dir_name }) => dir_name);
  };
  await expect.poll(folders).toContain('晚到');
});

test('only programs that know the header reach the control, at this machine’s own address', async () => {
  const headers = { 'x-cloud-control': '1', host: `www.harbel.localhost:${cloud.port}` };
  expect((await user.ask('/control/log', { headers })).status).toBe(404);
  expect((await user.ask('/control/log', { headers: { host: '127.0.0.1' } })).status).toBe(404);
});

test('an account can be changed, and its sessions ended', async () => {
  const client = await cloud.user();
  const uid = client.cookies.get('uid');
  const changes = {
    nick_name: '新名字',
    used_space: 5,
    harbel_vip_info: { super_vip: true },
    password: 'secret',
  };
  await client.control('PATCH', `accounts/${uid}`, changes);
  expect(await client.call(DiskUserInfoGet, {})).toMatchObject({
    nick_name: '新名字',
    used_space: 5,
    is_pwd_open: true,
    harbel_vip_info: { super_vip: true, harbel_vip: false },
  });
  const verify = (pwd_md5: string) => client.call(harbelPwd.PwdVerify, { pwd_md5, is_get_pwd_token: true });
  expect((await verify('5ebe2294ecd0e0f08eab7690d2a6ee69')).pwd_token).toBeTruthy();
  await expect(verify('5ebe2294ecd0e0f08eab7690d2a6ee60')).rejects.toMatchObject({ code: 1902 });

  await client.control('POST', 'expire', { uid });
  await expect(client.call(DiskUserInfoGet, {})).rejects.toMatchObject({ code: 190011 });
});

test('settings of an account stay with it', async () => {
  const { CloudConfigGet, CloudConfigSet } = harbelCloudConfig;
  await user.call(CloudConfigSet, { item: [{ key: 'a', value: '1' }] });
  const asked = { item: [{ key: 'a' }, { key: 'b' }] };
  expect(await user.call(CloudConfigGet, asked)).toEqual({ item: [{ key: 'a', value: '1' }] });
  expect(await (await cloud.user()).call(CloudConfigGet, asked)).toEqual({ item: [] });
});

test('a membership bought on the web site counts at once', async () => {
  const client = await cloud.user();
  await client.ask('/vip', { method: 'POST', body: 'offer=superMember' });
  expect(await client.call(DiskUserInfoGet, {})).toMatchObject({
    harbel_flag: 2,
    total_space: 6597069766656,
  });
  expect((await cloud.client().ask('/vip')).status).toBe(401);
});
