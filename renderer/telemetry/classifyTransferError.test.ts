import { expect, test } from 'vitest';
import { classifyTransferError } from './classifyTransferError';

type Error = Parameters<typeof classifyTransferError>[0];

test.each<[Partial<Error>, string]>([
  [{ errorCode: -10105 }, 'failed disk_space -10105'],
  [{ errorCode: '1053' }, 'blocked capacity 1053'],
  [{ errorCode: 1160 }, 'failed server_busy 1160'],
  [{ errorCode: 10005, direction: 'upload', stage: 'instant_check' }, 'blocked file_limit 10005'],
  [{ errorCode: 10005, direction: 'upload', stage: 'transfer' }, 'failed server_busy 10005'],
  [{ errorCode: 'enoent' }, 'failed local_io enoent'],
  [{ errorCode: 'enoent', direction: 'upload' }, 'failed source_changed enoent'],
  [{ errorCode: 'SQLITE_BUSY_SNAPSHOT' }, 'failed local_io SQLITE_BUSY_SNAPSHOT'],
  [{ errorCode: '0x80070079' }, 'failed network 0x80070079'],
  [{ errorMessage: '磁盘空间不足' }, 'failed disk_space 0'],
  [{ errorCode: 404, failure: { code: 'download/file-gone' } }, 'failed source_changed 404'],
  [
    { errorReason: 'upload_replaced_gone', failure: { code: 'upload/replaces-nothing' } },
    'failed source_changed 0',
  ],
  [{ stage: 'dir_create', failure: { code: 'cloud-folder/no-target' } }, 'failed server_busy 0'],
  [{ errorCode: -10402, failure: { code: 'disk/refused' } }, 'failed local_io -10402'],
  [{ errorMessage: 'No network', failure: { code: 'upload/failed' } }, 'failed unknown 0'],
  [{ errorMessage: '保险箱需要重新验证' }, 'blocked safebox_locked 0'],
  [{ errorCode: 30_999 }, 'failed engine 30999'],
  [{ errorCode: 31_000 }, 'failed unknown 31000'],
  [{ errorCode: -10401, stage: 'verify' }, 'failed verify_failed -10401'],
  [
    { errorCode: 1053, errorReason: 'upload_source_missing', direction: 'upload' },
    'failed source_changed 1053',
  ],
])('%o', (error, verdict) => {
  const { result, errorCategory, errorCode } = classifyTransferError({ direction: 'download', ...error });
  expect(`${result} ${errorCategory} ${errorCode}`).toBe(verdict);
});
