import { randomBytes } from 'node:crypto';
import {
  appendFileSync,
  existsSync,
  mkdtempSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { HashThreads, type TaskFinish, type UploadProgress, upload } from '..';
import { startUploadServer } from './testServer';

const folder = mkdtempSync(path.join(tmpdir(), 'uploads-'));
afterAll(() => rmSync(folder, { recursive: true }));

const slice = 64 * 1024;
const threads = new HashThreads();

async function engineAndServer({
  turns = 3,
  spoil,
}: {
  turns?: number;
  spoil?: Parameters<typeof startUploadServer>[0];
} = {}) {
  const server = await startUploadServer(spoil);
  const engine = upload(threads);
  const progress: UploadProgress[] = [];
  const finished = new Map<number, (finish: TaskFinish) => void>();
  engine.init(
    {
      localPath: '',
      osType: '',
      osVersion: '',
      appVersion: '',
      vez: '',
      isRdm: false,
      appid: 0,
      maxThreadCount: turns,
      allowInsecureTls: false,
    },
    {
      onProgress: report => progress.push(report),
      onFinish: finish => finished.get(finish.taskId)!(finish),
      onCalcShaProgress: () => {},
      onCalcShaFinish: () => {},
      onCancelled: () => {},
    },
  );
  onTestFinished(() => {
    engine.fini();
    server.stop();
  });
  const begin = (key: string, size: number, channelCount = 3, sliceSize = slice) => {
    const filePath = path.join(folder, key);
    const bytes = randomBytes(size);
    if (existsSync(path.dirname(filePath))) writeFileSync(filePath, bytes);
    const taskId = engine.createUploadTask({
      uin: 1,
      fileId: key,
      filePath,
      checkKey: key,
      fileSize: size,
      sha: [],
      serverName: 'up.harbel.localhost',
      serverIp: '',
      serverPort: server.port,
      sliceSize,
      uploadExInfo: '',
      channelCount,
      extChannelCount: 0,
      cmdTime: 0,
      cpsTime: 0,
      shaTime: 0,
    });
    const finish = new Promise<TaskFinish>(resolve => finished.set(taskId, resolve));
    engine.startTask(taskId);
    return { taskId, bytes, finish };
  };
  return { server, engine, progress, begin };
}

test.for([
  [0, slice],
  [1, slice],
  [slice, slice],
  [slice + 1, slice],
  [9 * slice, slice],
  // More than a socket takes at once.
  [9 * 2 ** 22 + 1, 2 ** 22],
] as const)('a file of %i bytes arrives equal in blocks of %i', async ([size, sliceSize]) => {
  const { server, progress, begin } = await engineAndServer();
  const { taskId, bytes, finish } = begin('a', size, 3, sliceSize);
  expect(await finish).toEqual({ taskId, errCode: 0, errMsg: '' });
  expect(server.content('a').equals(bytes)).toBe(true);
  expect(progress.at(-1)).toMatchObject({ taskId, uploadedSize: size });
});

test('a small file is there after two requests, also when the first breaks', async () => {
  const asked: string[] = [];
  const { server, begin } = await engineAndServer({
    spoil: request => {
      const isBroken = asked.push(request.url!) === 1;
      if (isBroken) request.once('data', () => request.destroy());
      return isBroken;
    },
  });
  const { bytes, finish } = begin('a', 10);
  expect(await finish).toMatchObject({ errCode: 0 });
  expect(server.content('a').equals(bytes)).toBe(true);
  expect(asked).toEqual(['/upload/whole', '/upload/whole', '/upload/commit']);
});

test('an older server, which takes only blocks, gets a small file as one', async () => {
  const { server, begin } = await engineAndServer({
    spoil: ({ url }, response) => {
      const isUnknown = url === '/upload/whole';
      if (isUnknown) response.writeHead(404).end('Not found');
      return isUnknown;
    },
  });
  const { bytes, finish } = begin('a', 10);
  expect(await finish).toMatchObject({ errCode: 0 });
  expect(server.content('a').equals(bytes)).toBe(true);
});

test('small files that are read at the same moment all arrive', async () => {
  const { server, begin } = await engineAndServer({ turns: 10 });
  const files = Array.from({ length: 50 }, (_, at) => begin(`small ${at}`, 10));
  for (const { finish } of files) expect(await finish).toMatchObject({ errCode: 0, errMsg: '' });
  expect(server.sent).toHaveLength(files.length);
});

test('uploads that were given up since their drive no longer answers keep no turns', async () => {
  const { engine, begin } = await engineAndServer({ turns: 2 });
  const reading = vi.spyOn(threads, 'read').mockReturnValue(new Promise(() => {}));
  const held = [begin('a', 10), begin('b', 10)];
  expect(reading).toHaveBeenCalledTimes(held.length);
  reading.mockRestore();
  for (const { taskId } of held) engine.stopTask(taskId);
  expect(await begin('c', 10).finish).toMatchObject({ errCode: 0 });
});

test('after a broken connection only what is missing is sent again', async () => {
  let breaks = 3;
  const { server, begin } = await engineAndServer({
    spoil: request => {
      const isBroken = request.url!.includes('/slice/4') && breaks-- > 0;
      if (isBroken) request.once('data', () => request.destroy());
      return isBroken;
    },
  });
  const { bytes, finish } = begin('a', 9 * slice);
  expect(await finish).toMatchObject({ errCode: 0 });
  expect(server.content('a').equals(bytes)).toBe(true);
  expect(server.sent).toHaveLength(9);
});

test('a small file is soon through, however many blocks of others wait', async () => {
  const { server, begin } = await engineAndServer({ turns: 2 });
  // The client has hashed files before, so that its threads run.
  await begin('first', 10).finish;
  const big = [begin('a', 40 * slice), begin('b', 40 * slice)];
  await begin('c', 10).finish;
  expect(server.sent.length).toBeLessThan(20);
  await Promise.all(big.map(({ finish }) => finish));
});

test.for([
  { answer: '{"ret":108388,"msg":"old"}', code: 108388, message: /^old$/, isRefusal: true as const },
  { answer: '{"ret":0,"channels":[]}', code: 10007, message: /^server granted no channel$/ },
  { answer: '{"ret":10008,"msg":"?"}', code: 10008, message: /^bad channel id$/ },
  { answer: '<html>\n</html>', code: 10005, message: /^bad json: .+ \(body = <html>\n<\/html>\)$/s },
])('the answer $answer ends an upload with $code', async ({ answer, code, message, isRefusal }) => {
  const { begin } = await engineAndServer({
    spoil: (_, response) => {
      response.end(answer);
      return true;
    },
  });
  expect(await begin('a', 2 * slice).finish).toMatchObject({
    errCode: code,
    errMsg: expect.stringMatching(message),
    isRefusal,
  });
});

test('a file that changes during its upload is not taken for what was sent, and no more of it is sent', async () => {
  const changes: Record<string, (file: string) => void> = {
    shrunk: file => truncateSync(file, slice + 5),
    grown: file => appendFileSync(file, 'more'),
    replaced: file => renameSync(path.join(folder, 'newer'), file),
    removed: file => rmSync(file),
  };
  writeFileSync(path.join(folder, 'newer'), randomBytes(3 * slice));
  const { server, begin } = await engineAndServer({
    spoil: ({ headers, url }) => {
      const key = String(headers['x-check-key']);
      if (url!.endsWith('/open')) changes[key]!(path.join(folder, key));
      return false;
    },
  });
  const ends = Object.keys(changes).map(async key => (await begin(key, 3 * slice).finish).errCode);
  expect(await Promise.all(ends)).toEqual([-89004, -89004, -89004, 0]);
  expect(server.sent.toSorted()).toEqual(['removed 0', 'removed 1', 'removed 2']);
  expect(await begin('nowhere/b', 0).finish).toMatchObject({ errCode: 10006, errMsg: 'file not open' });
});

test('a file whose drive is taken away during its upload is unreadable', async () => {
  const any = await open(folder);
  await any.close();
  const handles: FileHandle = Object.getPrototypeOf(any);
  onTestFinished(() => void vi.restoreAllMocks());
  const { begin } = await engineAndServer({
    spoil: ({ url }) => {
      if (!url!.endsWith('/open')) return false;
      rmSync(path.join(folder, 'a'));
      for (const use of ['stat', 'read'] as const) vi.spyOn(handles, use).mockRejectedValue(new Error('EIO'));
      return false;
    },
  });
  expect(await begin('a', 3 * slice).finish).toMatchObject({ errCode: 10006 });
});

test('a changed limit holds for all uploads together, and a stop ends the bytes', async () => {
  const { server, engine, progress, begin } = await engineAndServer();
  engine.setSpeedLimit(4 * slice);
  const started = performance.now();
  await Promise.all([begin('a', 2 * slice).finish, begin('b', 2 * slice).finish]);
  expect(performance.now() - started).toBeGreaterThan(600);
  engine.setSpeedLimit(0);
  await begin('c', 40 * slice).finish;
  engine.setSpeedLimit(1024);
  const last = begin('d', 2 * slice);
  last.finish.then(() => expect.unreachable());
  await expect.poll(() => progress.at(-1)?.taskId).toBe(last.taskId);
  engine.stopTask(last.taskId);
  const told = progress.length;
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(progress).toHaveLength(told);
  expect(server.sent).toHaveLength(44);
});
