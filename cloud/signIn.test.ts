import { createCipheriv, createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { demo, ordinary, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const at = (host: string, path: string) => `http://${host}:${cloud.port}${path}`;
const encode = encodeURIComponent;

/** The address that the client's sign-in page puts into the frame. */
const tolvoPage = (target = at('user.harbel.localhost', '/login/verify_code?g_tk=5381&action=web_login')) =>
  at('open.tolvo.localhost', `/connect/qrconnect?appid=x&redirect_uri=${encode(target)}&state=login`);
const yelkPage = (target = at('www.harbel.localhost', '/yelk_connect?callback=yelk_login_ok')) =>
  at('graph.yelk.localhost', `/connect/?appid=x&redirect_uri=${encode(encode(target))}&state=abc`);

test('a Tolvo sign-in ends at an address with the credential', async () => {
  const client = cloud.client();
  const page = await client.ask(tolvoPage());
  expect(page.body).toMatch(/<svg.*演示账号.*普通账号.*新建账号.*拒绝/s);

  const chosen = await client.ask(tolvoPage(), { method: 'POST', body: `account=${demo}` });
  const verify = new URL(chosen.headers.location!);
  expect([verify.host, verify.searchParams.get('state')]).toEqual([
    `user.harbel.localhost:${cloud.port}`,
    'login',
  ]);
  const verified = await client.ask(verify.href);
  expect(verified.headers).toMatchObject({ 'cache-control': 'no-store', 'referrer-policy': 'no-referrer' });
  const credential = new URL(verified.headers.location!).searchParams;
  expect([...credential.keys()].join(' ')).toBe(
    'uid uid_key harbel_zt_openid harbel_zt_access_token harbel_zt_refresh_token hb_uf',
  );
  expect(Number(client.cookies.get('hbctoken'))).toBeGreaterThan(0);
  expect((await client.ask(verified.headers.location!)).body).toContain(`postMessage("zt_login_ok", '*')`);

  expect((await client.ask(verify.href)).status, 'the code a second time').toBe(400);
  expect(cloud.lines.join()).not.toContain(credential.get('uid_key'));
  const database = ['cloud.db', 'cloud.db-wal'].map(name => readFileSync(path.join(cloud.folder, name)));
  expect(Buffer.concat(database).includes(credential.get('uid_key')!)).toBe(false);
});

test('a Yelk sign-in ends with the credential in cookies', async () => {
  const client = cloud.client();
  const chosen = await client.ask(yelkPage(), { method: 'POST', body: `account=${ordinary}` });
  const connected = await client.ask(chosen.headers.location!);
  expect(connected.body).toContain(`postMessage({ action: "yelk_login_ok" }, '*')`);
  expect([...client.cookies.keys()].sort().join(' ')).toBe(
    'harbel_yelk_access_token harbel_yelk_openid harbel_yelk_refresh_token hb_uf hbctoken uid uid_key uin',
  );
  for (const line of connected.headers['set-cookie']!) {
    expect(line).toMatch(/; Domain=harbel\.localhost; Path=\/; .*SameSite=None; Secure$/);
  }
  const info = await client.call(harbelOrdiskClient.DiskUserInfoGet, {});
  expect(info).toMatchObject({ uin: String(ordinary), nick_name: '普通账号', harbel_flag: 0 });
  expect(info.used_space / info.total_space).toBeCloseTo(0.92, 2);
});

test('refusing signs nobody in, and a code goes nowhere but to the product', async () => {
  const client = cloud.client();
  const refused = await client.ask(tolvoPage(), { method: 'POST', body: 'account=none' });
  expect(refused.headers.location).toBeUndefined();
  expect(refused.body).toContain('已拒绝登录');

  for (const page of [
    tolvoPage('http://elsewhere.localhost/login/verify_code'),
    tolvoPage(at('www.harbel.localhost', '/yelk_connect')),
    yelkPage(at('www.harbel.localhost', '/jump/')),
  ]) {
    expect((await client.ask(page, { method: 'POST', body: `account=${demo}` })).status).toBe(400);
  }
  const headers = { 'sec-fetch-site': 'cross-site' };
  const foreign = await client.ask(tolvoPage(), { method: 'POST', body: `account=${demo}`, headers });
  expect(foreign.status, 'a form of another site').toBe(403);
});

test('a code can be traded for a ticket', async () => {
  const client = cloud.client();
  for (const trade of [
    (code: string) => client.ask(`/login/verify_code?g_tk=5381&code=${code}&state=1`),
    (code: string) => client.ask('/api/v3/account/get_ticket', { method: 'POST', body: { code } }),
  ]) {
    const chosen = await client.ask(tolvoPage(), { method: 'POST', body: `account=${demo}` });
    const reply = await trade(new URL(chosen.headers.location!).searchParams.get('code')!);
    expect(JSON.parse(reply.body)).toMatchObject({
      ret: 0,
      data: { uid: String(demo), nickname: '演示账号', expires_in: 2592000 },
    });
  }
});

test('a jump signs the browser in, and leads only to the product', async () => {
  const client = await cloud.user(demo);
  const key = createHash('md5').update(client.cookies.get('uid_key')!).digest();
  const jump = async (target: string, ticketKey = key) => {
    const reply = await client.ask('/api/v3/account/userlogin/gen_harbel_code', { method: 'POST', body: {} });
    const cipher = createCipheriv('aes-128-ecb', ticketKey, null);
    const token = cipher.update('{"harbel_zt_openid":"open"}', 'utf8', 'base64') + cipher.final('base64');
    const { code } = JSON.parse(reply.body).result;
    const browser = cloud.client();
    const query = new URLSearchParams({ from: '3004', s_url: target, code, token });
    return { browser, reply: await browser.ask(`/jump/?${query}`) };
  };

  const target = at('www.harbel.localhost', '/vip?aid=desktop');
  const { browser, reply } = await jump(target);
  expect(reply.headers.location).toBe(target);
  expect(browser.cookies.get('harbel_zt_openid')).toBe('open');
  expect((await browser.ask(target)).body).toContain('演示账号');

  expect((await jump('http://harbel.localhost.elsewhere/')).reply.status).toBe(400);
  expect((await jump(target, Buffer.alloc(16))).reply.status, 'a token of another session').toBe(400);
});
