import { afterEach, expect, test, vi } from 'vitest';
import type { DiskItem } from '../../../common/diskItem';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { DirPage } from '../../drive/records';
import type { DownloadSource } from '../../drive/services/DiskDownloadService';
import { DownloadLinkExpiredError } from '../model/errors';
import { upsertTransferTasks } from '../upsertTransferTask';
import { DownloadScheduler } from './DownloadScheduler';
import { isExpiredLink } from './HostDownloads';
import type { DownloadSchedulerOptions, SchedulerDeps } from './records';
import { TaskTree } from './TaskTree';

afterEach(() => vi.useRealTimers());

const item = (key: string, more: Partial<DiskItem> = {}): DiskItem => ({
  key,
  parentKey: 'p',
  name: key,
  isDir: false,
  size: 10,
  modifyTime: 0,
  ...more,
});
const folder = (key: string) => item(key, { isDir: true, size: 0 });
const input = (item: DiskItem, source?: DownloadSource) => ({
  taskId: item.key,
  item,
  source,
  savePath: '/disk',
  createdAt: 1,
});
const turns = () => new Promise(resolve => setTimeout(resolve, 5));

/** What the host tells of a download, or how it refuses to start it. */
type End = Partial<TransferTaskSnapshot> | Error;

/** The scheduler between a cloud and a host that do what a test says. */
function open({
  folders = {} as Record<string, (DiskItem | Partial<DirPage>)[]>,
  options = {} as DownloadSchedulerOptions,
  deps = {} as Partial<SchedulerDeps>,
  /** Of each file the ends of its starts. One without an end goes on till it gets one. */
  ends = {} as Record<string, End[]>,
} = {}) {
  const rows: TransferTaskSnapshot[] = [];
  const running = new Map<string, (end: Partial<TransferTaskSnapshot>) => void>();
  const asked: string[][] = [];
  const made: string[] = [];
  /** Tells the rows as well, as the service does. */
  const startDownload = async (
    { taskId, downloadInfo }: DownloadStartInput,
    onFrame: (frame: TransferTaskSnapshot) => void,
  ) => {
    const key = taskId.split('-').at(-1)!;
    const { filename: name, fileSize: totalBytes } = downloadInfo;
    const start = { ...rows.find(({ id }) => id === taskId)!, name, totalBytes, status: 'running' as const };
    const next = ends[key]?.shift();
    if (next instanceof Error) throw next;
    if (next?.status === 'canceled') return { ...start, ...next };
    const tell = (frame: TransferTaskSnapshot) => {
      const task = tree.get(taskId)!;
      const isShown = !task.canceled && !isExpiredLink(task, frame);
      if (isShown) upsertTransferTasks(rows, [frame]);
      onFrame(frame);
      return frame;
    };
    tell(start);
    const end =
      next ?? (await new Promise<Partial<TransferTaskSnapshot>>(resolve => running.set(key, resolve)));
    return tell({ ...start, loadedBytes: end.status === 'completed' ? totalBytes : 0, ...end });
  };
  const tree = new TaskTree();
  const scheduler = new DownloadScheduler(
    { maxDownload: 5, nativeQueueBuffer: 40, prefetchBatchSize: 10, ...options },
    {
      diskDownloadService: {
        async fetchDownloadInfo(items) {
          asked.push(items.map(({ key }) => key));
          await turns();
          return {
            fileList: items.map(({ key, name }) => ({
              fileId: key,
              fileName: name,
              fileSize: 10,
              downloadUrl: 'http://cloud/',
              cookie: '',
              downloadIp: '',
              fileSha1: '',
              speedLimit: 0,
              highPrority: 2,
              blockSize: 0,
            })),
          };
        },
        fetchPackDownloadInfo: async () => ({
          downloadUrl: 'http://cloud/',
          cookie: '',
          zipFileName: 'a%20b',
        }),
      },
      diskApi: {
        async listDir({ dirKey, localVersion }) {
          await new Promise(setImmediate);
          const pages = folders[dirKey] ?? [];
          const items = pages.filter(entry => 'key' in entry);
          if (items.length || !pages.length)
            return { items, hasMore: false, nextVersion: '1', overflow: false };
          const at = Number(localVersion);
          return { items: [], hasMore: true, nextVersion: `${at + 1}`, overflow: false, ...pages[at] };
        },
      },
      onCreateDir: async path => void made.push(path),
      isStillEmpty: async () => true,
      async onWriteEmptyFile(path) {
        made.push(path);
        return path;
      },
      startDownload,
      onTaskStateChange: (_id, snapshot) => upsertTransferTasks(rows, [snapshot]),
      onTasksStateChange: snapshots => upsertTransferTasks(rows, snapshots),
      onTaskEnqueued() {},
      // As the service does it.
      onTaskRetry(taskId) {
        for (const row of rows) if (taskId.startsWith(row.id)) Object.assign(row, { status: 'queued' });
      },
      onTasksResumed() {},
      onDirExpandSettled() {},
      onPackCompleted() {},
      onIdle() {},
      getResumeLocalFilePath: () => undefined,
      wasDownloadPaused: () => false,
      ...deps,
    },
    tree,
  );
  const row = (id: string) => rows.find(row => row.id === id);
  const statusOf = (id: string) => row(id)?.status;
  return { scheduler, tree, rows, row, statusOf, running, asked, made };
}

const completed: End = { status: 'completed' };
const expired: End = { status: 'failed', errorCode: 403, errorMessage: '下载地址已失效' };
const failed: End = { status: 'failed', errorCode: -10204, errorMessage: 'broken' };
const paused: End = { status: 'paused' };

test.for<[ends: (End | undefined)[], shown: string, loadedBytes: number, errorMessage?: string]>([
  [[completed, completed, completed], 'completed', 30],
  [[completed, failed, failed], 'failed', 10, '2项任务失败：broken'],
  [[completed, failed, { ...failed, errorMessage: 'lost' }], 'failed', 10, '2项任务失败'],
  [[completed, paused, failed], 'paused', 10],
  [[undefined, paused, failed], 'running', 0],
  [[failed, failed, undefined], 'running', 0],
])('a folder shows what its files come to: %j', async ([ends, shown, loadedBytes, errorMessage = null]) => {
  const { scheduler, row, statusOf } = open({
    folders: { top: [item('a'), folder('sub'), item('b')], sub: [item('c')] },
    ends: Object.fromEntries(ends.map((end, at) => ['abc'[at], end ? [end] : []])),
  });
  scheduler.addTask(input(folder('top')));
  expect(statusOf('top')).toBe('preparing');
  await expect.poll(() => statusOf('top')).toBe(shown);
  const shared = { totalBytes: 30, isDir: true, localFilePath: '/disk/top' };
  expect(row('top')).toMatchObject({ ...shared, loadedBytes, errorMessage });
  expect(row('top-sub-c')).toMatchObject({ parentId: 'top-sub', localFilePath: '/disk/top/sub/c' });
});

test('a folder that comes after one of its files counts it, too', async () => {
  const { scheduler, row, statusOf, asked } = open({
    folders: { top: [item('a'), item('b')] },
    ends: { a: [completed], b: [completed] },
  });
  scheduler.addTask({ ...input(item('top-a')), item: item('a'), parentTaskId: 'top' });
  await expect.poll(() => statusOf('top-a')).toBe('completed');
  scheduler.addTask(input(folder('top')));
  await expect.poll(() => statusOf('top')).toBe('completed');
  expect(row('top')).toMatchObject({ totalBytes: 20, loadedBytes: 20 });
  expect(asked).toEqual([['a'], ['b']]);
});

test('a retry of a folder begins what has failed in it, and nothing else', async () => {
  const { scheduler, tree, statusOf, asked } = open({
    folders: { top: [item('a'), item('b')] },
    ends: { a: [completed], b: [failed, completed] },
  });
  scheduler.addTask(input(folder('top')));
  await expect.poll(() => statusOf('top')).toBe('failed');
  expect(tree.get('top-b')?.failStage).toBe('transfer');
  expect([scheduler.retryTask('top-a'), scheduler.retryTask('top')]).toEqual([false, true]);
  await expect.poll(() => statusOf('top')).toBe('completed');
  expect(asked).toEqual([['a', 'b'], ['b']]);
});

test.for<[when: string, ends: End[], status: string, links: number]>([
  ['twice', [expired, { ...failed, failureDiag: { httpStatus: 400 } }, completed], 'done', 3],
  ['three times', [expired, expired, expired], 'failed', 3],
  ['often in the queue', [...Array(5)].map(() => new DownloadLinkExpiredError()), 'downloading', 6],
  ['never', [failed], 'failed', 1],
])('a link that dies %s is fetched anew as long as that may help', async ([, ends, status, links]) => {
  const { scheduler, asked } = open({ ends: { a: ends } });
  scheduler.addTask(input(item('a')));
  await expect.poll(() => [scheduler.getTaskStatus('a'), asked.length]).toEqual([status, links]);
});

test('a link that grew old in a pause is fetched anew', async () => {
  const { scheduler, asked, running } = open({ ends: { a: [paused] } });
  scheduler.addTask(input(item('a')));
  await expect.poll(() => scheduler.getTaskStatus('a')).toBe('paused');
  scheduler.resume();
  await expect.poll(() => running.size).toBe(1);
  expect(asked.length).toBe(1);
  running.get('a')!(paused);
  await expect.poll(() => scheduler.getTaskStatus('a')).toBe('paused');
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 601_000 });
  scheduler.resume();
  await expect.poll(() => asked.length).toBe(2);
});

test('one request brings the links of many files of one place', async () => {
  const { scheduler, asked } = open();
  const share = (shareKey: string): DownloadSource => ({
    type: 'protocol',
    context: { fileOwner: '1', pwd: '', shareKey },
  });
  const keys = [...'abcdefghijk'];
  scheduler.addTasks([
    ...keys.map((key, at) => input(item(key), at % 2 ? { type: 'disk' } : undefined)),
    input(item('x'), share('1')),
    input(item('y'), share('2')),
    input(item('z'), share('1')),
  ]);
  await expect.poll(() => scheduler.getTaskStatus('z')).toBe('downloading');
  expect(asked.toSorted()).toEqual([keys.slice(0, 10), ['k'], ['x', 'z'], ['y']]);
});

const endless = (pages: number, more: Partial<DirPage> = {}) => [...Array(pages)].map(() => more);
const overflow = { overflow: true, nextVersion: '' };

test.for<[DiskItem, (DiskItem | Partial<DirPage>)[], string | null]>([
  [folder('空'), [], null],
  [folder('..'), [item('a')], '下载文件名无效'],
  [folder('a/b'), [item('a')], '下载文件名无效'],
  [
    folder('loop'),
    [{ nextVersion: '0' }, { nextVersion: '1' }],
    '目录分页无法推进（服务端重复返回同页且版本未变化），已中止以避免漏下载数据',
  ],
  [
    folder('anew'),
    [
      { isEndUntold: true, nextVersion: '1' },
      { isEndUntold: true, nextVersion: '1' },
    ],
    null,
  ],
  [folder('long'), [...endless(100), { hasMore: false }], null],
  [folder('endless'), endless(200), '目录分页连续 100 页无新增（服务端异常），展开中止'],
  [folder('moving'), [overflow], '目录版本链连续失效 3 次（overflow），展开中止'],
])('the folder $name is listed soundly', async ([top, pages, errorMessage]) => {
  const { scheduler, row, made } = open({ folders: { [top.key]: pages } });
  scheduler.addTask(input(top));
  await expect.poll(() => scheduler.hasActiveTasks()).toBe(false);
  expect(row(top.key)).toMatchObject(
    errorMessage ? { status: 'failed', errorMessage, errorCode: -10402 } : { status: 'completed' },
  );
  expect(made).toEqual(errorMessage === '下载文件名无效' ? [] : [`/disk/${top.name}`]);
});

test('each entry is taken once, also when the folder changes while it is listed', async () => {
  const page = (version: string, keys: string, more: Partial<DirPage> = {}): DirPage => ({
    items: [...keys].map(key => item(key, { size: 0 })),
    hasMore: true,
    nextVersion: version,
    overflow: false,
    ...more,
  });
  const pages = [
    page('1', 'ab'),
    page('', '', { overflow: true }),
    page('2', 'bc'),
    page('3', 'd', { hasMore: false }),
  ];
  const asked: string[] = [];
  const listDir = async ({ localVersion }: { localVersion: string }) => {
    asked.push(localVersion);
    return pages.shift()!;
  };
  const { scheduler, statusOf, made } = open({ deps: { diskApi: { listDir } } });
  scheduler.addTask(input(folder('top')));
  await expect.poll(() => statusOf('top')).toBe('completed');
  expect(asked).toEqual(['', '1', '', '2']);
  expect(made).toEqual(['/disk/top', ...[...'abcd'].map(key => `/disk/top/${key}`)]);
});

test.for([
  [item('..', { size: 0 }), { status: 'failed', errorMessage: '下载文件名无效', errorCode: -10403 }],
  [item('a', { size: 0 }), { status: 'completed', localFilePath: '/disk/a', downloadTargetAssigned: true }],
  [item('a', { fileType: 'valdren_mindmap' }), { status: 'failed', errorMessage: '在线文档不支持下载' }],
] as const)('what needs no link asks for none', async ([file, shown]) => {
  const { scheduler, row, asked } = open();
  scheduler.addTask(input(file));
  await turns();
  expect(row(file.key)).toMatchObject(shown);
  expect(asked).toEqual([]);
});

test('no link is asked for while an empty file may still get content', async () => {
  const isStillEmpty = () => turns().then(() => true);
  const { scheduler, statusOf, asked } = open({ deps: { isStillEmpty } });
  scheduler.addTasks([input(item('a')), input(item('b', { size: 0 }))]);
  await expect.poll(() => statusOf('b')).toBe('completed');
  expect(asked).toEqual([['a']]);
});

test('a pause holds what is not on the host, and each way to go on finds it', async () => {
  const { scheduler, statusOf, running } = open();
  scheduler.addTasks(['a', 'b', 'c'].map(key => input(item(key))));
  expect(scheduler.pauseTask('a')).toBe(true);
  await expect.poll(() => running.size).toBe(2);
  expect(statusOf('a')).toBe('paused');
  expect(scheduler.resumeTask('a')).toBe(true);
  await expect.poll(() => running.size).toBe(3);

  scheduler.pause();
  scheduler.addTask(input(item('d')));
  scheduler.addTask(input(item('e')), { continueWhilePaused: true });
  await expect.poll(() => running.size).toBe(4);
  expect([scheduler.pauseTask('d'), statusOf('d')]).toEqual([true, 'paused']);
  scheduler.resume();
  await expect.poll(() => running.size).toBe(5);

  // The host is still at its pause when the task shall go on.
  const last = running.get('b')!;
  running.delete('b');
  expect([scheduler.pauseTask('b'), scheduler.resumeTask('b', true)]).toEqual([false, true]);
  last(paused);
  await expect.poll(() => running.has('b')).toBe(true);
});

test('whoever cancels a folder ends all of it at once, whatever still comes', async () => {
  const { scheduler, tree, rows, running } = open({
    folders: { top: [folder('sub'), item('a'), item('b'), item('c', { size: 0 })], sub: [item('d')] },
    options: { maxDownload: 1, nativeQueueBuffer: 0 },
  });
  scheduler.addTask(input(folder('top')));
  await expect.poll(() => running.size).toBe(1);
  scheduler.cancel('top');
  const shown = rows.map(({ id, status }) => [id, status]);
  expect(Object.fromEntries(shown)).toMatchObject({ top: 'failed', 'top-a': 'failed', 'top-c': 'completed' });
  expect([scheduler.hasActiveTasks(), tree.get('top-b')?.canceled]).toEqual([false, true]);
  for (const end of running.values()) end(completed);
  await turns();
  await turns();
  expect(rows.map(({ id, status }) => [id, status])).toEqual(shown);
});

test('a "canceled" that nobody asked for changes no row, and a start of all goes on with the task', async () => {
  const { scheduler, rows, running } = open({ ends: { a: [{ status: 'canceled' }] } });
  scheduler.addTask(input(item('a')));
  await expect.poll(() => scheduler.getTaskStatus('a')).toBe('paused');
  expect(rows).toMatchObject([{ status: 'queued', errorMessage: null }]);
  scheduler.resume();
  await expect.poll(() => running.size).toBe(1);
});

test('the same selection is asked for once at a time', async () => {
  const { scheduler, row } = open({ ends: { one: [completed] } });
  const packItems = [item('a'), folder('b')];
  const asks = (taskId: string, items: DiskItem[]) =>
    new Promise<boolean | undefined>(onInitialLink =>
      scheduler.addTask({ ...input(item(taskId, { size: 0 })), packItems: items }, { onInitialLink }),
    );
  const answers = [asks('one', packItems), asks('two', packItems.toReversed())];
  expect(await Promise.all(answers)).toEqual([true, undefined]);
  await expect.poll(() => row('one')).toMatchObject({ status: 'completed', name: 'a b.zip' });
  expect(scheduler.hasPendingSelection(packItems)).toBe(false);
});
