import { expect, onTestFinished, test, vi } from 'vitest';
import { makeConfig } from '../../common/config';
import type { Cookie, SessionRequest, ShellSession } from '../../shell/types';
import { logSink } from '../log/logger';
import { CollectorPost } from './CollectorPost';
import { beginningOf, redactText, summariseBodyForLog } from './redactForLog';
import { WebRequestProxy } from './WebRequestProxy';

const { pageCollectors } = makeConfig(8640);
const config = makeConfig(8640, {
  pageCollectors: { ...pageCollectors, oa: { ...pageCollectors.oa, url: 'http://pages.test/report' } },
  webDomain: 'harbel.test',
  siteAddress: 'http://www.harbel.test',
  adsHost: 'ads.test',
});
const stored = [
  { name: 'hbctoken', value: '4711' },
  { name: 'uid', value: 'stale' },
] as Cookie[];

function proxy(answer: { type?: string; text: string } = { text: '{}' }) {
  const sent: SessionRequest[] = [];
  const cookies = [...stored];
  const session = {
    cookiesFor: async (url: string) => (url.includes('harbel.test') ? cookies : []),
    async request(request: SessionRequest) {
      sent.push(request);
      const headers = { 'content-type': answer.type ?? 'application/json' };
      return { url: request.url, status: 200, headers, body: new TextEncoder().encode(answer.text) };
    },
  } as unknown as ShellSession;
  const loadCredential = () => ({ uid: '7', uidKey: 'key', savedAt: 1 });
  return {
    sent,
    cookies,
    requests: new WebRequestProxy({ session, config, loadCredential }),
    collectorPost: new CollectorPost({ session, config }),
  };
}

test.each([
  {
    when: 'the product gets the account, the session token and one cookie header',
    url: 'http://www.harbel.test/webapp?g_tk=1&g_tk=2',
    cookie: 'own=1',
    address: `http://www.harbel.test/webapp?g_tk=4711&g_tk=2&hbt_appid=${config.applicationId}`,
    sentCookie: 'own=1; uid=7; uid_key=key; hbctoken=4711',
  },
  {
    when: 'a test environment gets no stored cookies',
    url: 'http://www.harbel.test/',
    cookie: 'env_name=sit',
    address: `http://www.harbel.test/?hbt_appid=${config.applicationId}`,
    sentCookie: 'env_name=sit; uid=7; uid_key=key',
  },
  {
    when: 'other allowed hosts learn nothing of the account',
    url: 'https://ads.test/?g_tk=1',
    cookie: '',
    address: `https://ads.test/?g_tk=1&hbt_appid=${config.applicationId}`,
    sentCookie: '',
  },
])('$when', async ({ url, cookie, address, sentCookie }) => {
  const { sent, requests } = proxy();
  await requests.request({ url, headers: { COOKIE: cookie } });
  const asSent = sent.map(async request => [request.url, await request.cookie, request.headers]);
  expect(await Promise.all(asSent)).toEqual([[address, sentCookie, {}]]);
});

test('counts of use and reports go to their collectors alone, without cookies', () => {
  const { sent, collectorPost } = proxy();
  const wanted = `http://${config.beaconHost}:8640/kv?uin=7`;
  for (const url of [wanted, 'http://www.harbel.test/kv', 'no address']) collectorPost.sendBeacon(url);
  const reports = [`${config.telemetryAddress}?productId=1`, 'http://pages.test/report?productId=1'];
  for (const url of [...reports, 'http://www.harbel.test/collect']) collectorPost.sendReport(url, 'body');
  expect(sent).toMatchObject([
    { url: wanted, method: 'POST', cookie: null },
    ...reports.map(url => ({ url, body: 'body', cookie: null })),
  ]);
});

test('a host outside the list fails the call, and a redirect there is refused', async () => {
  const { sent, requests } = proxy();
  for (const url of ['http://evilharbel.test/', 'ftp://www.harbel.test/', 'http://ads.test.evil/']) {
    await expect(requests.request({ url })).rejects.toThrow('network.request: 域不在白名单: ');
  }
  expect(sent).toEqual([]);
  await requests.request({ url: 'http://www.harbel.test/' });
  expect(await sent[0]?.redirect?.('http://evil.test/')).toBe('refuse');
  expect(await sent[0]?.redirect?.('https://ads.test/')).toEqual({ cookie: '' });
});

test.each([
  { length: 2 ** 21, truncated: false },
  { length: 2 ** 21 + 1, truncated: true },
  { length: Infinity, truncated: true },
])('of a text of $length bytes only what is shown is taken in', async ({ length, truncated }) => {
  const session = {
    request: async ({ mostBytes = Infinity }: SessionRequest) => ({
      status: 200,
      body: new Uint8Array(Math.min(length, mostBytes)),
    }),
  } as unknown as ShellSession;
  const requests = new WebRequestProxy({ session, config, loadCredential: () => null });
  const text = await requests.readText('http://www.harbel.test/text');
  expect(text).toEqual({ status: 200, content: '\0'.repeat(2 ** 21), truncated });
});

test('nobody waits for ever for a text whose server is silent', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const request = ({ signal }: SessionRequest) =>
    new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)));
  const session = { request } as unknown as ShellSession;
  const requests = new WebRequestProxy({ session, config, loadCredential: () => null });
  const text = expect(requests.readText('http://www.harbel.test/text')).rejects.toThrow('No answer');
  vi.advanceTimersByTime(150_000);
  await text;
});

test('the token of an account that has ended is not kept for the next one', async () => {
  const { requests, cookies } = proxy();
  const late = requests.readSessionToken();
  requests.forgetSessionToken();
  await late;
  cookies[0] = { ...stored[0]!, value: '4712' };
  expect(await requests.readSessionToken()).toBe('4712');
});

test.each([
  { text: '', body: null },
  { text: '{"name": "it\\\'s"}', body: { name: "it's" } },
  {
    type: 'text/html',
    text: '<h1>502</h1>',
    body: { error: '服务端返回非 JSON 响应，status=200，content-type=text/html' },
  },
  { text: '{"cut', body: { error: expect.stringContaining('JSON 解析失败: '), rawText: '{"cut' } },
])('an answer "$text" is read as far as it goes', async ({ body, ...answer }) => {
  const { requests } = proxy(answer);
  expect((await requests.request({ url: 'http://www.harbel.test/' })).body).toEqual(body);
});

test.each([
  '{"data":{"rsp_header":{"retcode":0,"retmsg":"secret"},"rsp_body":{"RspMsg_body":{"name":"secret"}}}}',
  '{"data":{"rsp_header":{"retcode":25703,"retmsg":"secret"},"rsp_body":{}}}',
  '{"ret":1,"msg":"secret"}',
  '{"secret',
  'secret',
])('the log has the address, but no text of a private request that is answered %s', async text => {
  const lines = vi.spyOn(logSink, 'appendLogLine').mockImplementation(() => {});
  const { requests } = proxy({ text, type: text[0] === '{' ? undefined : 'text/html' });
  const paths = ['webapp/json/harbelNote/A', 'webapp/json/harbelSafeBox/B', 'webapp/json/harbelPwd/C'];
  for (const path of [...paths, 'api/v3/decompress/list']) {
    await requests.request({ url: `http://www.harbel.test/${path}`, body: { filename: 'secret' } });
    await new Promise(setImmediate);
    const written = lines.mock.calls.map(([, , , line]) => line).join('\n');
    expect(written).toContain(path);
    expect(written).not.toContain('secret');
  }
  lines.mockRestore();
});

test('the log shows no secret, also not inside texts', () => {
  const body = {
    req_header: '{"login_key":1}',
    req_body: '{"a":{"safe_key_md5":"s1","Token":{"x":"s2"},"trans_key":"s7"}}',
    pwd: '',
    n: 0,
  };
  const text = summariseBodyForLog(body, 512);
  expect(text).toBe(
    '{"req_header":{"login_key":1},"req_body":{"a":{"safe_key_md5":"***","Token":"***","trans_key":"***"}},"pwd":"","n":0}',
  );
  expect(summariseBodyForLog('x'.repeat(20), 10)).toBe(`"${'x'.repeat(9)}…(+12 chars)`);
  const broken = '{"uid_key":"s3", \\"pwd_md5\\": \\"s4\\", name: "ok", cookie=s5; token=s6';
  expect(redactText(broken)).not.toMatch(/s\d/);
  expect(redactText(broken)).toContain('"ok"');
});

test('the beginning of a long answer is all that its log line needs', () => {
  const answer = {
    total: 900,
    list: Array.from({ length: 900 }, (_, id) => ({ id, name: `港 ${id}`, at: null })),
  };
  const part = JSON.stringify(beginningOf(answer, 500));
  expect(part.slice(0, 500)).toBe(JSON.stringify(answer).slice(0, 500));
  expect(part.length).toBeLessThan(2000);
});
