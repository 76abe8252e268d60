import { afterEach, expect, test, vi } from 'vitest';
import { describeUploadError } from './describeError';
import { failedBy } from './failures';

afterEach(() => vi.unstubAllGlobals());

const missing = '本地文件已不存在。请重新选择文件。';
const timedOut = failedBy('failure/with-code', { message: { code: 'upload/timed-out' }, code: 10002 });

test.each<[Parameters<typeof describeUploadError>[0], string]>([
  [{ errorCode: 1053, errorMessage: 'full' }, '存储空间不足（错误码 1053）'],
  [{ errorCode: 10002, errorMessage: 'no' }, '上传身份验证失败，请重试（错误码 10002）'],
  [{ errorCode: 10002, ...timedOut }, '上传超时，请检查网络后重试（错误码 10002）'],
  [{ errorCode: -10105, errorMessage: ' ' }, '上传失败（错误码 -10105）'],
  [{ errorCode: -10105, errorMessage: ' 已满 ' }, '已满'],
  [{ errorCode: 1053, errorReason: 'upload_source_missing' }, missing],
  [{}, '上传失败'],
])('an upload that failed with %o says "%s"', (about, text) => {
  expect(describeUploadError(about, 'upload/failed').errorMessage).toBe(text);
});

test.each([
  [
    'in another language',
    failedBy('check/failed', {
      reason: {
        code: 'check/original-kept',
        values: { reason: { code: 'check/changed' }, path: '/a/b' },
      },
    }),
    'Could not verify the downloaded file. The target file changed during verification (Original file kept at /a/b)',
  ],
  [
    'with a refusal of the service',
    failedBy('failure/with-code', {
      message: { code: 'service/refused', values: { ret: 1053 } },
      code: 1053,
    }),
    'Insufficient Storage (error code 1053)',
  ],
  [
    'by an earlier version',
    { errorMessage: '任务被中断，重试即可继续' },
    'The task was interrupted. Retry to go on.',
  ],
  ['by a newer version', { errorMessage: 'Too warm', failure: { code: 'disk/melted' } as never }, 'Too warm'],
])('a task that was kept %s says what it is about', async (_, kept, text) => {
  vi.resetModules();
  vi.stubGlobal('vdInitialLanguage', 'en-US');
  const { failureTextOf } = await import('./failures');
  expect(failureTextOf(JSON.parse(JSON.stringify(kept)))).toBe(text);
});
