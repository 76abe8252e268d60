import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { channels } from '../../../bridge/channels';
import { makeVdBridge } from '../../../bridge/page/vdBridge';
import type { WebRequest } from '../../../common/networkRecords';
import { makeAnswer, makeFailure, type RequestEnvelope, readRequest } from '../../../common/wire/envelope';
import { createDesktopPlatform } from '../platform/desktopPlatform';
import { registerPlatform } from '../platform/registry';
import { createApiClient } from './ApiClient';
import { createRequestService, type WebappCall } from './RequestService';
import { setRequestEnv } from './requestEnv';

const api = 'http://www.harbel.localhost:8640';
const call: WebappCall = { protocol: 'harbelOrdiskClient', name: 'DiskUserInfoGet', cmd: 2201 };

/** Plays the host: what it answers to a web request, and what it was asked. */
let answer: (request: WebRequest) => unknown;
const sent: WebRequest[] = [];
const onSessionExpired = vi.fn();
const apiClient = createApiClient({ baseURL: `${api}/`, onSessionExpired });
const service = createRequestService({ apiClient, onSessionExpired, defaultAppId: 30031 });

beforeAll(() => {
  vi.stubGlobal('location', { origin: 'file://' });
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 (X11; Linux x86_64)' });
  const bridge = makeVdBridge({
    async request(channel, [request]) {
      if (channel !== channels.network.request) throw new Error(`unexpected ${channel}`);
      sent.push(request as WebRequest);
      return answer(request as WebRequest);
    },
    sync: () => [],
    send: () => {},
    onPush: () => () => {},
    pathForFile: () => '',
  });
  const env = { mode: 'production', platform: 'desktop', version: '1.0.0', apiBaseUrl: api } as const;
  registerPlatform(createDesktopPlatform({ env, envEntries: {}, bridge, appId: 'test' }));
});

beforeEach(() => {
  sent.length = 0;
  onSessionExpired.mockClear();
});

const replied = (body: unknown) => ({ status: 200, headers: {}, body });
const refuse = () => {
  throw new Error('network.request: 域不在白名单: example.com');
};

const expired = { name: 'SessionExpiredError', code: 'auth/session_expired', recoverable: false };
const offline = { name: 'ApiError', code: 'api/http_0', message: '网络异常，请稍后重试', recoverable: false };

test.each([
  { when: 'status 401', host: () => ({ status: 401, headers: {}, body: null }), error: expired, expiries: 1 },
  {
    when: 'status 404',
    host: () => ({ status: 404, headers: {}, body: null }),
    error: { name: 'ApiError', code: 'api/http_404', recoverable: false },
  },
  {
    when: 'status 503',
    host: () => ({ status: 503, headers: { 'x-trace-id': ` a/b${'c'.repeat(70)}` }, body: null }),
    error: { name: 'ApiError', code: 'api/http_503', recoverable: true, traceId: `ab${'c'.repeat(62)}` },
  },
  {
    when: 'no network',
    host: () => ({ status: 0, headers: {}, body: { error: 'timeout' } }),
    error: {
      name: 'ApiError',
      code: 'api/http_0',
      message: '网络异常，请稍后重试',
    },
  },
  {
    when: 'an answer without a status',
    host: () => null,
    error: {
      name: 'ApiError',
      code: 'api/http_0',
      message: 'IPC 通道 "network.request" 未返回有效响应，请确认主进程已重启',
    },
  },
  { when: 'a refused host', host: refuse, error: offline },
  {
    when: 'top-level ret 1024',
    host: () => replied(makeFailure(1024, '', 'top')),
    error: expired,
    expiries: 1,
  },
  {
    when: 'ret 190011 in the data',
    host: () => replied(makeFailure(190011, '', 'data')),
    error: expired,
    expiries: 1,
  },
  { when: 'retcode -3000', host: () => replied(makeFailure(-3000, '')), error: expired, expiries: 1 },
  {
    when: 'retcode 190054',
    host: () => replied(makeFailure(190054, 'slow down')),
    error: {
      name: 'RateLimitError',
      code: 'request/protocol_error',
      message: '请求次数超限，请等待一段时间后重试',
      recoverable: true,
    },
  },
  {
    when: 'a retcode that nobody knows',
    host: () => replied(makeFailure(5, ' busy ')),
    error: { name: 'RequestProtocolError', ret: 5, cmd: 2201, message: 'busy', recoverable: false },
  },
  {
    when: 'a reply without data',
    host: () => replied({ error: 'not JSON' }),
    error: {
      name: 'RequestProtocolError',
      ret: -1,
      message: '服务器返回的数据有误，请稍后重试',
    },
  },
])('$when reaches the caller as one error, after one call', async ({ host, error, expiries = 0 }) => {
  answer = host;
  await expect(service.webapp(call)).rejects.toMatchObject(error);
  expect(sent).toHaveLength(1);
  expect(onSessionExpired).toHaveBeenCalledTimes(expiries);
});

test('a command reaches the service in its envelope and brings back its reply', async () => {
  answer = ({ url, body }) => {
    expect(url).toMatch(new RegExp(`^${api}/webapp/json/harbelOrdiskClient/DiskUserInfoGet\\?g_tk=\\d+$`));
    const request = readRequest('DiskUserInfoGet', body);
    return replied(makeAnswer('DiskUserInfoGet', { asked: request?.data, appid: request?.header.appid }));
  };
  expect(await service.webapp({ ...call, data: { a: 1 } })).toEqual({ asked: { a: 1 }, appid: 30031 });
  const own = await service.webapp({ ...call, msgHead: { appid: 30013 } });
  expect(own).toEqual({ asked: {}, appid: 30013 });
  await service.webapp({ ...call, timeoutMs: 60_000 });
  expect(sent.map(({ timeoutMs }) => timeoutMs)).toEqual([15_000, 15_000, 60_000]);
});

test('reading is tried three times when the host does not answer, or as often as the caller says', async () => {
  answer = refuse;
  await expect(service.rest({ url: '/config' })).rejects.toMatchObject(offline);
  expect(sent).toHaveLength(3);
  await expect(service.rest({ url: '/config', retry: 0 })).rejects.toMatchObject(offline);
  expect(sent).toHaveLength(4);
});

test('a test environment is named in the cookies and in the header, unless a command names its own', async () => {
  answer = () => replied(makeAnswer(call.name, {}));
  setRequestEnv({ envName: 'blue', envId: '7' });
  await service.webapp(call);
  await service.webapp({ ...call, msgHead: { env_id: '' } });
  await service.rest({ url: '/config', headers: { cookie: 'a=1' } });
  setRequestEnv({ envName: '', envId: '' });

  const headerOf = (request: WebRequest) => JSON.parse((request.body as RequestEnvelope).req_header);
  expect(sent.slice(0, 2).map(request => headerOf(request).env_id)).toEqual(['7', '']);
  expect(sent[0]?.headers?.Cookie).toBe('env_name=blue');
  expect(sent[2]?.headers?.cookie).toBe('a=1; env_name=blue');
});
