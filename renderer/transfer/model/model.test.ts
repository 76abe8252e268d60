import { expect, test } from 'vitest';
import { describeTransferError, describeUploadError } from './describeError';
import { extractTransferErrorCode, stageOfErrorCode } from './errorCodes';
import { DownloadLinkExpiredError, isCanceledError, TransferError } from './errors';
import { collectFailureDiag } from './failureDiag';
import { inPresentLanguage } from './inPresentLanguage';
import { joinLocalPath, localBaseName, localFolderOf } from './localPaths';
import { computeSmartParallelism } from './smartParallelism';

const missing = '本地文件已不存在。请重新选择文件。';

test.for([
  { code: 200403, raw: 'x', reason: undefined, text: '下载地址已失效或无访问权限，请重试（错误码 200403）' },
  { code: 1053, raw: 'full', reason: undefined, text: '存储空间不足（错误码 1053）' },
  { code: -10105, raw: ' ', reason: undefined, text: '下载失败（错误码 -10105）' },
  { code: -10105, raw: ' 已满 ', reason: undefined, text: '已满' },
  { code: 403, raw: 'x', reason: 'upload_source_missing', text: missing },
  { code: undefined, raw: null, reason: undefined, text: '下载失败' },
])('code $code with "$raw" reads "$text"', ({ code, raw, reason, text }) => {
  expect(describeTransferError(code, raw, '下载失败', reason)).toBe(text);
});

test("the upload engine's codes mean something beside its own words alone", () => {
  const raw = 'short read at offset 4096: got -1';
  expect(describeUploadError(10006, raw, '上传失败')).toBe('读取本地文件失败，请重试（错误码 10006）');
  expect(describeUploadError(10006, 'short read', '上传失败')).toBe(
    describeTransferError(10006, 'short read', '上传失败'),
  );
  const body = 'bad json: x (body = <a>\n</a>)';
  expect(describeUploadError(10005, body, '上传失败')).toBe('上传服务器响应异常，请稍后重试（错误码 10005）');
});

const caused = (error: object, cause: unknown) => Object.assign(new Error('outer'), error, { cause });

test('the code of a failure is that of its nearest cause that has one', () => {
  const full = Object.assign(new Error('full'), { code: 'ENOSPC' });
  expect(extractTransferErrorCode(caused({}, caused({}, full)), 1)).toBe(-10105);
  expect(extractTransferErrorCode(caused({ errorCode: 7 }, full), 1)).toBe(7);
  expect(extractTransferErrorCode(new DownloadLinkExpiredError(), 1)).toBe(1);
  expect([-10001, -10106, -10402, -10301].map(code => stageOfErrorCode(code))).toEqual([
    'verify',
    'target_prepare',
    'dir_expand',
    'transfer',
  ]);
  expect(isCanceledError({ code: 'transfer/canceled' })).toBe(true);
  expect(isCanceledError(null)).toBe(false);
});

test('diagnostics hold clean values of the nearest cause, and nothing else of an error', () => {
  const deep = {
    failureDiag: { httpStatus: 403, downloadHost: 'https://Files.example/a?key=1', osErrno: 'x' },
  };
  expect(collectFailureDiag(caused({ status: 500, url: 'https://x/?k=1' }, deep))).toEqual({
    httpStatus: 500,
    downloadHost: 'files.example',
  });
  expect(collectFailureDiag(new Error('failed with 0x8007001f'))).toEqual({ osErrno: '0x8007001F' });
  expect(collectFailureDiag(new TransferError({ code: 'a', message: 'b' }))).toBeUndefined();
});

test('local paths are those of the host', () => {
  expect([
    joinLocalPath('C:\\dl\\', 'a.txt'),
    joinLocalPath('/home/u/', 'a.txt'),
    joinLocalPath('', 'a'),
  ]).toEqual(['C:\\dl\\a.txt', '/home/u/a.txt', 'a']);
  expect([localBaseName('C:\\x\\y.bin'), localBaseName('/x/a\\b'), localBaseName('C:\\x', false)]).toEqual([
    'y.bin',
    'a\\b',
    'C:\\x',
  ]);
  expect(
    ['C:\\a.txt', 'C:\\x\\a.txt', '/a.txt', '/x/a.txt', 'a.txt'].map(path => localFolderOf(path)),
  ).toEqual(['C:\\', 'C:\\x', '/', '/x', '']);
});

test.for([
  { direction: 'download', inputs: { fileCount: 3 }, n: 3, binding: 'workload' },
  { direction: 'download', inputs: { fileCount: 50 }, n: 10, binding: 'workload' },
  { direction: 'upload', inputs: { cpuCores: 16 }, n: 10, binding: 'cpu' },
  { direction: 'download', inputs: {}, n: 3, binding: 'none' },
  {
    direction: 'download',
    inputs: { availableBandwidth: 2 ** 23, fileCount: 5 },
    n: 2,
    binding: 'bandwidth',
  },
] as const)('$direction with $inputs: $n at once', ({ direction, inputs, n, binding }) => {
  expect(computeSmartParallelism(direction, inputs)).toMatchObject({ n, binding });
});

test.each([
  ['The disk is full of cats', 'The disk is full of cats'],
  ['The task was interrupted. Retry to go on.', '任务被中断，重试即可继续'],
  ['Download link expired. Please retry. (error code 403)', '下载地址已失效，请重试（错误码 403）'],
  [
    'Could not verify the downloaded file. The file changed during verification. The file was preserved at /a/b.',
    '下载文件校验失败。校验期间目标文件已变更。文件已保留在 /a/b',
  ],
  ['下载地址已失效，请重试（错误码 403）', '下载地址已失效，请重试（错误码 403）'],
  [
    'A file in the cloud has the name of the folder "Photos". Rename the folder and retry.',
    '文件夹 "Photos" 与云端的文件同名，请重命名后重试',
  ],
])('what was kept as "%s" is told in the language of the page', (kept, told) => {
  expect(inPresentLanguage(kept)).toBe(told);
});
