import { expect, test } from 'vitest';
import { extractTransferErrorCode, stageOfErrorCode } from './errorCodes';
import { DownloadLinkExpiredError, isCanceledError, TransferError } from './errors';
import { collectFailureDiag } from './failureDiag';
import { joinLocalPath, localBaseName, localFolderOf } from './localPaths';
import { computeSmartParallelism } from './smartParallelism';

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
