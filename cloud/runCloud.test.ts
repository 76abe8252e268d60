import { type ChildProcess, spawn } from 'node:child_process';
import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { afterAll, expect, test, vi } from 'vitest';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { lastingPort } from '../e2e/lastingPort';
import { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { UploadClient } from './client/uploadFile';
import { runCloud } from './runCloud';
import { PortTakenError } from './server';
import { Store } from './store/Store';
import { demo } from './testCloud';

const folder = mkdtempSync(path.join(tmpdir(), 'harbel-cloud-'));
writeFileSync(path.join(folder, 'cloud.json'), JSON.stringify({ pid: 0, port: lastingPort }));
afterAll(() => rmSync(folder, { recursive: true }));

/** The cloud as a program, and the port that it says. */
async function start(): Promise<{ program: ChildProcess; port: number }> {
  const args = [
    '--import',
    'tsx',
    path.join(import.meta.dirname, 'index.ts'),
    '--port=0',
    `--data-dir=${folder}`,
  ];
  const program = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  for await (const line of createInterface(program.stdout!)) {
    const port = /^cloud ready http:\/\/www\.harbel\.localhost:(\d+)$/.exec(line)?.[1];
    if (port) {
      program.stdout!.resume();
      return { program, port: Number(port) };
    }
  }
  throw new Error('The cloud has ended.');
}

test('what was answered with success survives kill -9, and the port stays', async () => {
  const { program, port } = await start();
  const client = new CloudClient(port);
  await client.signIn(demo);
  const { DiskUserInfoGet, DiskDirFileInfoList } = harbelOrdiskClient;
  const { main_dir_key: main } = await client.call(DiskUserInfoGet, {});
  const answered: string[] = [];
  const ended = once(program, 'exit');
  await expect(
    (async () => {
      for (let number = 1; ; number++) {
        answered.push(await createFolder(client, main, `新 ${number}`));
        if (number === 20) program.kill('SIGKILL');
      }
    })(),
  ).rejects.toThrow();
  await ended;

  const again = await start();
  expect(again.port).toBe(port);
  const after = new CloudClient(port);
  after.cookies.set('uid', client.cookies.get('uid')!).set('uid_key', client.cookies.get('uid_key')!);
  const there = new Set<string>();
  for (let start = 0, more = true; more; start += 500) {
    const page = await after.call(DiskDirFileInfoList, { dir_key: main, load_type: 1, start });
    for (const { dir_key } of page.DirItem_items) there.add(dir_key);
    more = !page.finish_flag;
  }
  expect(answered.filter(key => !there.has(key))).toEqual([]);

  const second = await start();
  expect(second.port, 'a second start uses the running cloud').toBe(port);
  expect(JSON.parse(readFileSync(path.join(folder, 'cloud.json'), 'utf8')).pid).toBe(again.program.pid);
  const stopped = once(again.program, 'exit');
  const told = text(again.program.stdout!);
  await after.ask('/last');
  again.program.kill();
  expect(await stopped).toEqual([0, null]);
  expect(await told).toContain('/last 404');
});

test('uploads and download links go on after kill -9', async () => {
  const [content, small] = [randomBytes(2500), randomBytes(10)];
  const grantOf = async (client: CloudClient, content: Buffer) => {
    const { DiskUserInfoGet, DiskFileUpload } = harbelOrdiskClient;
    const { main_dir_key: pdir_key } = await client.call(DiskUserInfoGet, {});
    const file_sha = hash('sha1', content);
    const request = { pdir_key, filename: 'a.bin', file_sha, file_md5: '', file_size: content.length };
    return client.call(DiskFileUpload, request);
  };
  const blockOf = (number: number) => content.subarray(number * 1000, (number + 1) * 1000);
  let { program, port } = await start();
  const end = async (signal: 'SIGKILL' | 'SIGTERM') => {
    const ended = once(program, 'exit');
    program.kill(signal);
    await ended;
  };
  const startAgain = async () => {
    await end('SIGKILL');
    ({ program, port } = await start());
  };
  const client = new CloudClient(port);
  await client.signIn(demo);
  const server = new UploadClient(client, (await grantOf(client, content)).check_key!);
  const { channels: [channel = ''] = [] } = await server.open(content, 1000);
  for (const number of [0, 2]) await server.send(number, channel, blockOf(number));
  const other = new UploadClient(client, (await grantOf(client, small)).check_key!);
  await other.sendWhole(small);

  await startAgain();
  expect((await other.commit()).ret).toBe(0);
  expect((await server.send(1, channel, blockOf(1))).ret).toBe(0);
  expect((await server.open(content, 1000)).have).toEqual([[0, 3]]);
  const { file_id = '' } = await server.commit();
  const file = { file_id, pdir_key: '' };
  const asked = { file_list: [file], download_type: 0 };
  const [link] = (await client.call(harbelOrdiskClient.DiskFileBatchDownload, asked)).file_list;

  await startAgain();
  expect((await server.commit()).file_id).toBe(file_id);
  expect(await grantOf(client, content)).toMatchObject({ file_exist: true, file_id });
  client.cookies.set(link!.cookie_name!, link!.cookie_value!);
  expect((await client.ask(link!.download_url!)).bytes).toEqual(content);
  await end('SIGTERM');
});

test('what was written half a minute ago outlives a loss of power', () => {
  const folders = [1, 2].map(() => mkdtempSync(path.join(tmpdir(), 'harbel-cloud-')));
  const [here, left] = folders.map(folder => path.join(folder, 'cloud.db')) as [string, string];
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const store = new Store(folders[0]!);
  const stop = store.saveRegularly();
  const secret = store.secret('a');
  vi.advanceTimersByTime(30_000);
  copyFileSync(here, left);
  const after = new Store(folders[1]!);
  expect(after.secret('a')).toEqual(secret);
  stop();
  for (const each of [store, after]) each.close();
  for (const folder of folders) rmSync(folder, { recursive: true });
  vi.useRealTimers();
});

test('the port of another program is left to it, that of another local cloud is used', async () => {
  const stranger = createServer((_, response) => response.end('hello')).listen(0, '127.0.0.1');
  await once(stranger, 'listening');
  const { port } = stranger.address() as AddressInfo;
  const other = mkdtempSync(path.join(tmpdir(), 'harbel-cloud-'));
  await expect(runCloud({ folder: other, port, log() {} })).rejects.toThrow(PortTakenError);
  stranger.close();

  const cloud = await runCloud({ folder, port: 0, log() {} });
  expect(await runCloud({ folder: other, port: cloud.port, log() {} })).toMatchObject({ port: cloud.port });
  cloud.stop();
  rmSync(other, { recursive: true });
});
