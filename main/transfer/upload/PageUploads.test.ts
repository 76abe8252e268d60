import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { CloudClient } from '../../../cloud/client/CloudClient';
import type { LoggedRequest } from '../../../cloud/control/RequestLog';
import { type RunningCloud, runCloud } from '../../../cloud/runCloud';
import { HostFailure } from '../../../common/hostFailure';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { uploadPaths } from '../../../common/wire/uploadServer';
import { HashThreads, upload } from '../../../engine';
import { Signal } from '../../../shell/signal';
import type { ShellPage } from '../../../shell/types';
import { Monitor } from '../../monitor/Monitor';
import { TransferBroadcast } from '../TransferBroadcast';
import { TransferMembership } from '../TransferMembership';
import { TransferPowerSave } from '../TransferPowerSave';
import { PageUploads } from './PageUploads';
import { UploadService } from './UploadService';

const blockSize = 256 * 1024;
const folder = mkdtempSync(path.join(tmpdir(), 'page-uploads-'));
const threads = new HashThreads();
const newPage = () =>
  ({ destroyed: false, closed: new Signal(), navigated: new Signal<[string]>() }) as unknown as ShellPage;
const page = newPage();
const monitor = new Monitor();
const startCloud = () => runCloud({ folder: path.join(folder, 'cloud'), port: 0, log: () => {} });
let cloud: RunningCloud;
let user: CloudClient;
let dirKey: string;
let service: UploadService;
let uploads: PageUploads;
let isClosing = false;
const heard: TransferTaskSnapshot[] = [];

beforeAll(async () => {
  cloud = await startCloud();
  user = new CloudClient(cloud.port);
  await user.signIn('new');
  dirKey = (await user.call(harbelOrdiskClient.DiskUserInfoGet, {})).main_dir_key;
  service = new UploadService({
    engine: upload(threads),
    monitor,
    version: '1.0.0',
    poolSize: 4,
  });
  service.setContext({ uin: '7' });
  uploads = new PageUploads({
    engines: {
      getUploadService() {
        if (isClosing) throw new HostFailure('upload/closing');
        return service;
      },
    },
    membership: new TransferMembership(),
    broadcast: new TransferBroadcast({
      push: (_page, _channel, ...[batch]) => void heard.push(...(batch as never[])),
    }),
    powerSave: new TransferPowerSave({ blockSuspension: () => () => {} }, () => false),
    rememberEditPath() {},
  });
});
afterAll(() => {
  service.destroy();
  cloud.stop();
  rmSync(folder, { recursive: true });
});

const last = (taskId: string) => heard.findLast(({ id }) => id === taskId);
const ended = (taskId: string) =>
  expect
    .poll(() => last(taskId)?.status)
    .toMatch(/completed|failed/)
    .then(() => last(taskId)!);

/** A file whose hashes are known, and what its upload takes. */
async function granted(name: string, size: number) {
  const filePath = path.join(folder, name);
  writeFileSync(filePath, randomBytes(size));
  await uploads.startSha(page, { taskId: `${name} sha`, filePath, fileSize: size, blockSize });
  const { fileSha, fileShaList } = (await ended(`${name} sha`)).sha!;
  const grant = () =>
    user.call(harbelOrdiskClient.DiskFileUpload, {
      pdir_key: dirKey,
      filename: name,
      file_sha: fileSha,
      file_md5: '',
      file_size: size,
    });
  const { check_key, server_name, server_port } = await grant();
  const input = {
    taskId: name,
    filePath,
    fileName: name,
    fileSize: size,
    uploadInfo: {
      checkKey: check_key!,
      fileSha1: fileShaList,
      serverName: server_name!,
      serverIp: '',
      serverPort: server_port!,
      extChannelCount: 0,
      blockSize,
      uploadEx: '',
    },
  };
  return { input, filePath, isInCloud: async () => (await grant()).file_exist };
}

const log = async () => (await user.control('GET', 'log')) as LoggedRequest[];
const receivedBytes = async () => {
  return (await log()).reduce(
    (sum, { path, received }) => sum + (path.startsWith('/upload/') ? received : 0),
    0,
  );
};

const isUnderway = (taskId: string) => expect.poll(() => last(taskId)?.loadedBytes).toBeGreaterThan(0);

/** Slow enough that something can happen on the way. */
async function slowly(work: () => Promise<void>) {
  service.setSpeedLimit(4 * blockSize);
  await work();
  service.setSpeedLimit(0);
}

test('a file gets into the cloud, though that is gone for a while', async () => {
  const size = 5 * blockSize + 1;
  const { input, isInCloud } = await granted('a.bin', size);
  expect(await isInCloud()).toBe(false);
  await slowly(async () => {
    expect(await uploads.start(page, input)).toMatchObject({
      id: 'a.bin',
      status: 'running',
      totalBytes: size,
    });
    await isUnderway('a.bin');
    cloud.stop();
  });
  cloud = await startCloud();
  expect(await ended('a.bin')).toMatchObject({ status: 'completed', loadedBytes: size });
  expect(await isInCloud()).toBe(true);
});

test('the first sign of life of an upload is measured once, before anything has arrived', async () => {
  const measured = vi.spyOn(monitor, 'recordTransferPerf');
  const names = () => measured.mock.calls.map(([, name]) => name);
  const { input } = await granted('measured', 5 * blockSize);
  measured.mockClear();
  await user.control('PUT', 'faults', [{ match: { path: uploadPaths.open }, held: true }]);
  await uploads.start(page, input);
  await expect.poll(names).toEqual(['nativeFirstFrame']);
  await user.control('PUT', 'faults', []);
  await ended('measured');
  expect(names()).toEqual(['nativeFirstFrame', 'nativeUpload']);
});

test.for([
  { what: 'is gone', change: rmSync, failure: { errorReason: 'upload_source_missing' } },
  {
    what: 'has other bytes',
    change: (file: string) => writeFileSync(file, randomBytes(blockSize)),
    failure: { errorCode: -89004 },
  },
])('an upload whose file $what says so', async ({ what, change, failure }) => {
  const { input, filePath } = await granted(what, blockSize);
  change(filePath);
  await uploads.start(page, input);
  expect(await ended(what)).toMatchObject({ status: 'failed', ...failure });
});

test.for([
  { code: 10007, who: 'engine', message: { code: 'upload/no-channel' } },
  { code: 10002, who: 'service' },
])('$code of an upload server is told as the $who means it', async ({ code, who, message }) => {
  const { input } = await granted(who, 10);
  await user.control('PUT', 'faults', [{ match: { path: uploadPaths.whole }, retcode: code, form: 'top' }]);
  await uploads.start(page, input);
  const failure = message && { code: 'failure/with-code', values: { message, code } };
  expect(await ended(who)).toMatchObject({ status: 'failed', errorCode: code, failure });
  await user.control('PUT', 'faults', []);
});

test('nothing moves after a pause, a cancel, a reload of the page and the end of the account', async () => {
  const files = await Promise.all(
    ['paused', 'canceled', 'reloaded', 'signed out'].map(name => granted(name, 9 * blockSize)),
  );
  await slowly(async () => {
    const other = newPage();
    for (const { input } of files) await uploads.start(input.taskId === 'reloaded' ? other : page, input);
    for (const { input } of files) await isUnderway(input.taskId);
    uploads.pause('paused');
    uploads.cancel('canceled');
    (other.navigated as Signal<[string]>).emit('');
    service.setContext({ uin: '' });
    // What was on its way still arrives.
    let before = -1;
    const rests = async () => before === (before = await receivedBytes());
    await expect.poll(rests, { interval: 500 }).toBe(true);
  });
  const statuses = files.map(({ input }) => last(input.taskId)!.status);
  expect(statuses).toEqual(['running', 'canceled', 'running', 'running']);
});

test('what the service takes over while its upload is paused is there before the file is read again', async () => {
  const { input, filePath, isInCloud } = await granted('taken over', 10);
  const holdBack = () => user.control('PUT', 'faults', [{ match: { path: uploadPaths.commit }, held: true }]);
  const goOn = () => user.control('PUT', 'faults', []);
  await holdBack();
  await uploads.start(page, input);
  const isTakenOver = async () =>
    (await log()).some(({ path, status }) => path === uploadPaths.commit && status === undefined);
  await expect.poll(isTakenOver).toBe(true);
  uploads.pause('taken over');
  const readAgain = () => uploads.startSha(page, { taskId: 'again', filePath, fileSize: 10, blockSize });
  const readToEnd = readAgain();
  await goOn();
  await readToEnd;
  expect(await isInCloud()).toBe(true);

  await holdBack();
  await uploads.start(page, input);
  await expect.poll(isTakenOver).toBe(true);
  uploads.pause('taken over');
  const reading = readAgain();
  const canceled = uploads.cancel('taken over');
  await goOn();
  await canceled;
  expect((await reading).snapshot.status).toBe('running');
});

test('a start that meets the quit is not told as a failure', async () => {
  const { input } = await granted('at the end', 10);
  isClosing = true;
  const { filePath } = input;
  const starts = [
    uploads.start(page, input),
    uploads.startSha(page, { taskId: 'sha', filePath, fileSize: 10, blockSize }),
  ];
  const later = new Promise(resolve => setTimeout(resolve, 500, 'no answer'));
  expect(await Promise.race([...starts, later])).toBe('no answer');
  isClosing = false;
});

test('a cancel in the same turn comes before the engine', async () => {
  const { input } = await granted('late', 10);
  const answer = uploads.start(page, input);
  uploads.cancel('late');
  expect(await answer).toMatchObject({ status: 'failed', failure: { code: 'upload/ended' } });
});
