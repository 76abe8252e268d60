import { expect, test } from 'vitest';
import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { buildTransferViewModel } from './buildTransferViewModel';
import {
  formatTransferEta,
  formatTransferSize,
  formatTransferSpeed,
  formatTransferTime,
} from './formatTransfer';
import { type Looks, lookAgain, speedOf } from './looks';
import { measureSpeeds } from './measureSpeeds';
import type { TransferRowModel } from './records';
import { TaskRow } from './TaskRow';
import { TransferRows } from './TransferRows';
import { selectCompletedRows } from './tabRows';
import { transferFileKind } from './transferFileKind';

const [kb, mb, gb] = [1024, 1024 ** 2, 1024 ** 3];

type Fields = Partial<TransferTaskSnapshot>;

const task = (id: string, fields: Fields = {}): TransferTaskSnapshot => ({
  id,
  kind: 'normal',
  direction: 'upload',
  name: `${id}.txt`,
  totalBytes: 100,
  loadedBytes: 50,
  status: 'running',
  errorMessage: null,
  createdAt: 1,
  ...fields,
});

interface Lists {
  uploads?: TransferTaskSnapshot[];
  downloads?: TransferTaskSnapshot[];
  offline?: TransferTaskSnapshot[];
}

function modelOf(
  { uploads = [], downloads = [], offline = [] }: Lists,
  { isVip = true, expanded = [] as string[], rows = new TransferRows() } = {},
) {
  const sample = measureSpeeds([uploads, downloads, offline], new Map());
  return buildTransferViewModel(uploads, downloads, offline, sample, isVip, new Set(expanded), rows);
}

/** Each row below a folder with a "-" for each level. */
const shown = (rows: readonly TransferRowModel[]) =>
  rows.map(({ id, indentLevel = 0 }) => '-'.repeat(indentLevel) + id).join(' ');

test.each([
  [formatTransferSize, 0, '-'],
  [formatTransferSize, 1023, '1023 B'],
  [formatTransferSize, 1536, '2 KB'],
  [formatTransferSize, mb, '1.0 MB'],
  [formatTransferSize, 1.5 * gb, '1.5 GB'],
  [formatTransferSize, 5 * kb * gb, '5120.0 GB'],
  [formatTransferSpeed, 0, '0 B/s'],
  [formatTransferSpeed, 300, '300 B/s'],
  [formatTransferSpeed, 1536, '2KB/s'],
  [formatTransferSpeed, mb, '1.0M/s'],
  [formatTransferEta, undefined, ''],
  [formatTransferEta, 59, '约59秒'],
  [formatTransferEta, 60, '约1分钟'],
  [formatTransferEta, 61, '约1分1秒'],
  [formatTransferEta, 3599, '约59分59秒'],
  [formatTransferEta, 3600, '约1小时'],
  [formatTransferEta, 3660, '约1小时1分'],
  [formatTransferTime, 0, '-'],
  [formatTransferTime, new Date(2024, 2, 7, 9, 5).getTime(), '2024-03-07 09:05'],
  [transferFileKind, 'a.b.TAR', 'zip'],
  [transferFileKind, '.zip', undefined],
  [transferFileKind, 'a.unknown', undefined],
] as [(value: unknown) => unknown, unknown, unknown][])('%o of %s is %s', (format, value, text) => {
  expect(format(value)).toBe(text);
});

test.each<[why: string, Fields, shows: Partial<TransferRowModel>, isVip?: boolean]>([
  [
    'a running task shows its speed and the time that it still takes',
    { totalBytes: 10 * mb, loadedBytes: 5 * mb, bytesPerSec: mb },
    { value: 0.5, etaSec: 5, speedText: '1.0M/s' },
  ],
  [
    'what takes less than a second has no speed',
    { totalBytes: 100 * kb, loadedBytes: 0, bytesPerSec: mb },
    { speedText: '极速传输中' },
  ],
  [
    'a folder of unknown speed, to a member',
    { isDir: true },
    { speedText: '极速传输中', etaSec: undefined, isGroup: true },
  ],
  ['a folder of unknown speed', { isDir: true }, { speedText: '传输中' }, false],
  ['what is queued waits', { status: 'queued' }, { speedText: '等待队列中', actionsKind: 'running' }],
  [
    'nothing is known of the size',
    { totalBytes: 0, loadedBytes: 7, status: 'preparing' },
    { value: 0, fileSize: '-', speedText: '任务准备中' },
  ],
  ['all is sent, and nobody has said that it has come', { loadedBytes: 100 }, { value: 0.99 }],
  ['nothing moves', { bytesPerSec: 0 }, { speedText: '传输中', etaSec: undefined }],
  [
    'an old completed task without a time',
    { status: 'completed', loadedBytes: 0, createdAt: 7 },
    { value: 1, completedAt: 7, actionsKind: 'done' },
  ],
  [
    'a canceled task is a failed one',
    { status: 'canceled', completedAt: 9, errorMessage: '已取消' },
    { actionsKind: 'failed', errorTip: '已取消', completedAt: undefined },
  ],
])('row: %s', (_why, fields, shows, isVip) => {
  expect(new TaskRow(task('a', fields), 'up', fields.bytesPerSec, isVip)).toMatchObject(shows);
});

test.each<[why: string, Lists, label: string, desc: string, isVip?: boolean]>([
  ['nothing', {}, '暂无任务', ''],
  [
    'the sum of known speeds',
    { downloads: [task('a', { bytesPerSec: mb }), task('b', { bytesPerSec: mb }), task('c')] },
    '2.0M/s',
    '3项任务极速传输中',
  ],
  ['no speed yet', { downloads: [task('a')] }, '传输中', '1项任务传输中', false],
  [
    'a folder does not count',
    {
      downloads: [
        task('f', { isDir: true }),
        task('a', { parentId: 'f', status: 'paused' }),
        task('b', { status: 'failed' }),
      ],
    },
    '1项任务已暂停',
    '',
  ],
  ['offline downloads are downloads', { offline: [task('a', { status: 'failed' })] }, '1项任务失败', ''],
])('headline of downloads: %s', (_why, lists, label, desc, isVip) => {
  const downloads = lists.downloads?.map(each => ({ ...each, direction: 'download' as const }));
  expect(modelOf({ ...lists, downloads }, { isVip })).toMatchObject({
    downloadOverviewLabel: label,
    downloadOverviewDesc: desc,
    uploadOverviewLabel: '暂无任务',
  });
});

const mixed: Lists = {
  uploads: [
    task('completed', { status: 'completed', completedAt: 10 }),
    task('failed', { status: 'failed', createdAt: 3 }),
    task('canceled', { status: 'canceled', createdAt: 2 }),
    task('paused', { status: 'paused' }),
    task('preparing', { status: 'preparing' }),
    task('queued', { status: 'queued' }),
    task('done', { status: 'done', createdAt: 5 }),
    task('running', { createdAt: 6 }),
  ],
  downloads: [
    task('folder', { isDir: true, createdAt: 4 }),
    task('waits', { parentId: 'folder', status: 'queued' }),
    task('finished', { parentId: 'folder', status: 'completed', completedAt: 30 }),
    task('moves', { parentId: 'folder', createdAt: 9 }),
    task('inner', { parentId: 'folder', isDir: true, status: 'paused' }),
    task('innermost', { parentId: 'inner', status: 'paused' }),
    task('lost', { parentId: 'gone', status: 'paused' }),
    task('whole', { isDir: true, status: 'completed', completedAt: 20 }),
    task('part', { parentId: 'whole', status: 'failed' }),
  ],
  offline: [task('offline', { status: 'queued', kind: 'offline_url' })],
};

test('rows stand in their orders, and folders hide what lies in them', () => {
  const model = modelOf(mixed);
  expect(shown(model.allTasks)).toBe(
    'preparing queued offline folder done running paused lost canceled failed completed whole',
  );
  expect(shown(model.uploading)).toBe(
    'paused preparing queued lost offline canceled failed folder done running',
  );
  expect(shown(model.completed)).toBe('whole completed');
  expect(shown(model.uploadRows)).toBe('done running queued preparing paused canceled failed');
  expect(shown(model.downloadRows)).toBe('folder offline lost');
  expect(model.tabCounts).toEqual({ upload: 6, download: 3, completed: 2 });
  expect(shown(selectCompletedRows(model.completed, 'uploaded'))).toBe('completed');
});

test('what lies in an expanded folder stands below it, what moves first', () => {
  const model = modelOf(mixed, { expanded: ['folder', 'inner', 'whole'] });
  expect(shown(model.downloadRows)).toBe('folder -moves -waits -inner --innermost -finished offline lost');
  expect(shown(model.completed)).toBe('whole -part completed');
  expect(model.tabCounts.download).toBe(3);
  expect(model.allTasks.find(({ id }) => id === 'inner')).toMatchObject({ childCount: 1, isExpanded: true });
  expect(model.groupChildIds.get('folder')).toEqual(['waits', 'finished', 'moves', 'inner']);
});

test('a finished folder tells how many files it has, unless some are no longer listed', () => {
  const downloads = [
    task('whole', { isDir: true, status: 'completed', totalBytes: 200 }),
    task('large', { isDir: true, status: 'completed', totalBytes: 300 }),
    ...['whole', 'whole', 'large', 'large'].map((parentId, at) =>
      task(`${at}`, { parentId, status: 'completed' }),
    ),
  ];
  const counts = modelOf({ downloads }).completed.map(({ id, childCount }) => [id, childCount]);
  expect(Object.fromEntries(counts)).toEqual({ whole: 2, large: undefined });
});

test.each<[when: string, tasks: TransferTaskSnapshot[], possible: string[]]>([
  ['one is paused and one runs', [task('a', { status: 'paused' }), task('b')], ['Start', 'Pause', 'Cancel']],
  ['all is done', [task('a', { status: 'done' })], []],
  ['the service does it', [task('a', { kind: 'offline_url' })], ['Cancel']],
  [
    'the failed one is not shown',
    [task('f', { isDir: true }), task('a', { parentId: 'f', status: 'failed' })],
    ['Pause', 'Cancel'],
  ],
])('what can be done with a whole tab when %s', (_when, offline, possible) => {
  const { canStart, canPause, canCancel } = modelOf({ offline }).tabActions.download;
  expect({ canStart, canPause, canCancel }).toEqual({
    canStart: possible.includes('Start'),
    canPause: possible.includes('Pause'),
    canCancel: possible.includes('Cancel'),
  });
});

test('folders that lie in each other end nothing', () => {
  const downloads = [
    task('one', { isDir: true, parentId: 'other' }),
    task('other', { isDir: true, parentId: 'one' }),
    task('file', { parentId: 'one', bytesPerSec: 5 }),
  ];
  expect(shown(modelOf({ downloads }, { expanded: ['one', 'other'] }).allTasks)).toBe('');
});

test('the rows that are kept are those that a new list would have', () => {
  // The same steps each time.
  let seed = 7;
  const upTo = (most: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % most;
  };
  const statuses = ['queued', 'running', 'paused', 'failed', 'completed'] as const;
  const rows = new TransferRows();
  let downloads: TransferTaskSnapshot[] = [task('f0', { isDir: true }), task('f1', { isDir: true })];
  const expanded = new Set(['f0']);
  let sample = measureSpeeds([downloads], new Map());
  for (let step = 0; step < 500; step += 1) {
    const at = upTo(downloads.length);
    const old = downloads[at]!;
    const change = upTo(8);
    if (change === 0) {
      const parentId = [undefined, 'f0', 'f1'][upTo(3)];
      downloads = [...downloads, task(`t${step}`, { parentId, createdAt: upTo(9) })];
    } else if (change === 1 && !old.isDir) downloads = downloads.toSpliced(at, 1);
    else if (change === 2) downloads = downloads.with(at, { ...old, status: statuses[upTo(5)]! });
    else if (change === 3) sample = measureSpeeds([downloads], new Map());
    else downloads = downloads.with(at, { ...old, loadedBytes: upTo(100), bytesPerSec: upTo(2 * mb) });

    const kept = buildTransferViewModel([], downloads, [], sample, true, expanded, rows);
    const anew = buildTransferViewModel([], downloads, [], sample, true, expanded);
    const seen = ({ allTasks, uploading, completed, uploadRows, downloadRows, ...figures }: typeof kept) => [
      [allTasks, uploading, completed, uploadRows, downloadRows].map(list =>
        list.map(({ id, value, speedText, indentLevel, childCount }) => [
          id,
          value,
          speedText,
          indentLevel,
          childCount,
        ]),
      ),
      figures,
    ];
    expect(seen(kept)).toEqual(seen(anew));
  }
});

test('only rows of changed tasks are other objects', () => {
  const rows = new TransferRows();
  let downloads = [
    task('f', { isDir: true }),
    task('a', { parentId: 'f' }),
    task('b', { parentId: 'f' }),
    task('c', { status: 'queued' }),
    task('d', { status: 'queued' }),
  ];
  const list = () => modelOf({ downloads }, { rows, expanded: ['f'] }).allTasks;
  const newRows = (newer: TransferTaskSnapshot[]) => {
    const before = list();
    downloads = newer;
    return shown(list().filter(row => !before.includes(row)));
  };
  expect(newRows(downloads.with(1, { ...downloads[1]!, loadedBytes: 60 }))).toBe('-a');
  expect(newRows(downloads.with(4, { ...downloads[4]!, status: 'failed' }))).toBe('d');
  expect(newRows(downloads.toSpliced(3, 1))).toBe('');
});

test.each<[when: string, reports: (number | Fields)[], speed?: number]>([
  ['it has just begun', [{ bytesPerSec: 7 }], 7],
  ['bytes go in leaps', [0, 0, 0, 60, 60, 60, 120], 20],
  ['it has become faster', [...Array(20).fill(0), 10, 20, 30, 40, 50, 60, 70, 80], 10],
  ['nothing has moved for long', [0, 10, ...Array(9).fill(10)]],
  ['it begins anew', [50, 60, 0, 10], 10],
  ['it was paused', [0, 90, { status: 'paused' }, 90, 100], 10],
  ['the service does it', [{ kind: 'offline_url' }, { kind: 'offline_url', loadedBytes: 90 }]],
])('how fast a task is when %s', (_when, reports, speed) => {
  let looks: Looks = new Map();
  let newest = task('a');
  for (const [second, report] of reports.entries()) {
    newest = task('a', typeof report === 'number' ? { loadedBytes: report } : report);
    looks = lookAgain([[newest]], looks, second * 1000);
  }
  expect(speedOf(newest, looks)).toBe(speed);
});

test('what lies in a folder counts with it', () => {
  const downloads = [
    task('folder', { isDir: true }),
    task('a', { parentId: 'folder', bytesPerSec: 3 }),
    task('b', { bytesPerSec: 5 }),
    task('c', { bytesPerSec: 6, status: 'paused' }),
  ].map(each => ({ ...each, direction: 'download' as const }));
  const look = (loadedBytes: number, before: Looks = new Map()) =>
    lookAgain([[{ ...downloads[0]!, loadedBytes }]], before, loadedBytes * 100);
  expect(measureSpeeds([downloads, [task('up', { bytesPerSec: 0 })]], look(20, look(10)))).toEqual({
    byTask: new Map(Object.entries({ folder: 10, a: 3, b: 5 })),
    uploadSpeed: 0,
    downloadSpeed: 15,
  });
});
