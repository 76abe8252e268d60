import { expect, test } from 'vitest';
import type { OfflineTaskRecord } from './offlineRecords';
import { offlineTaskToSnapshot } from './offlineSnapshot';

const record: OfflineTaskRecord = {
  taskId: '17',
  taskName: 'a',
  taskSize: 100,
  currentSize: 0,
  taskStatus: 0,
  createTime: 5,
  retcode: 0,
};

test.each([
  [{ currentSize: 0 }, { status: 'queued', errorMessage: null, createdAt: 5000 }],
  [{ currentSize: 10 }, { status: 'running', loadedBytes: 10, totalBytes: 100 }],
  [{ taskSize: -1 }, { status: 'queued', totalBytes: 0 }],
  [
    { currentSize: 100, taskStatus: 1 },
    { status: 'completed', errorMessage: null },
  ],
  [
    { taskStatus: 1, retcode: 25300, retmsg: '没有了' },
    { status: 'failed', errorMessage: '没有了' },
  ],
  [{ retcode: 1 }, { status: 'failed', errorMessage: '离线下载失败' }],
  [
    { dirPath: '离线下载', pdirKey: 'k' },
    { targetPath: 'Harbel/离线下载', targetDirKey: 'k' },
  ],
  [{ dirPath: ' /a/b ' }, { targetPath: 'Harbel/a/b' }],
  [{ dirPath: 'Harbel\\x' }, { targetPath: 'Harbel\\x' }],
  [{ dirPath: 'Harbels' }, { targetPath: 'Harbel/Harbels' }],
  [{ dirPath: ' ' }, { targetPath: undefined }],
])('a task with %o is shown with %o', (known, shown) =>
  expect(offlineTaskToSnapshot({ ...record, ...known })).toMatchObject(shown),
);
