import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => vi.unstubAllGlobals());

async function errorsIn(language: 'zh-CN' | 'en-US') {
  vi.resetModules();
  vi.stubGlobal('vdInitialLanguage', language);
  return import('.');
}

const unknown = {
  zh: '操作失败，请稍后重试',
  en: 'Operation failed. Please try again later.',
  level: 'error',
};

test.for([
  { code: 1053, text: 'ignored', zh: '存储空间不足', en: 'Insufficient Storage', level: 'warning' },
  { code: '1053', text: '', zh: '存储空间不足', en: 'Insufficient Storage', level: 'warning' },
  {
    code: -44606,
    text: '',
    zh: '系统错误 请重试',
    en: 'System error. Please try again.',
    level: 'error',
  },
  { code: 5, text: ' busy ', zh: 'busy', en: 'busy', level: 'error' },
  { code: 5, text: ' ', ...unknown },
  { code: 5, text: { message: 'busy' }, ...unknown },
  { code: 'constructor', text: undefined, ...unknown },
  { code: '01053', text: undefined, ...unknown },
  { code: undefined, text: undefined, ...unknown },
])('return code $code with the text $text shows "$en"', async ({ code, text, zh, en, level }) => {
  expect((await errorsIn('zh-CN')).mapServerError(code, text)).toEqual({ message: zh, level });
  expect((await errorsIn('en-US')).mapServerError(code, text)).toEqual({ message: en, level });
});

test('errors say what failed, whether a retry can help, and of which kind they are', async () => {
  const errors = await errorsIn('en-US');
  const command = { protocol: 'harbelNote', cmdName: 'NoteAdd', cmd: 1 };
  const busy = new errors.RateLimitError({ ...command, ret: 190054 });
  expect(busy).toBeInstanceOf(errors.RequestProtocolError);
  expect(busy).toMatchObject({ ret: 190054, level: 'warning', recoverable: true });
  expect(String(busy)).toBe('RateLimitError: Too many requests. Please wait a while and try again.');

  const unlisted = new errors.RequestProtocolError({ ...command, ret: -1, retmsg: 'down' });
  expect(unlisted).toMatchObject({ message: 'down', level: 'error', recoverable: false });

  const url = 'https://drive.example/list?token=secret';
  const offline = new errors.ApiError({ status: 0, url });
  expect(offline).toMatchObject({ code: 'api/http_0', recoverable: false });
  const badGateway = new errors.ApiError({ status: 502, url });
  expect(badGateway).toMatchObject({ code: 'api/http_502', recoverable: true });
  for (const { message } of [offline, badGateway]) expect(message).not.toMatch(/\d|drive/);
});

test('a failure of the host speaks the language of the page', async () => {
  const failure = (values: object) => Object.assign(new Error('Tab 数量已达上限（12）'), values);
  for (const { error, zh, en } of [
    {
      error: failure({ code: 'tabs/full', values: { count: 12 } }),
      zh: 'Tab 数量已达上限（12），请先关闭其他 Tab',
      en: 'No more than 12 tabs can be open. Close another one first.',
    },
    { error: failure({ code: 'constructor' }), zh: 'Tab 数量已达上限（12）', en: 'Tab 数量已达上限（12）' },
    { error: 'down', zh: '', en: '' },
    { error: new Error('ENOSPC: no space left on device, write'), zh: '', en: '' },
  ]) {
    expect((await errorsIn('zh-CN')).messageOf(error)).toBe(zh);
    expect((await errorsIn('en-US')).messageOf(error)).toBe(en);
  }
});
