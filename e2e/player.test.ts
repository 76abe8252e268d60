import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { type AddressInfo, createServer } from 'node:net';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { channels } from '../bridge/channels';
import { uploadFile } from '../cloud/client/uploadFile';
import { heard } from './bridge';
import { CloudFiles } from './CloudFiles';
import { besideName, type Client, rowOf, until } from './client';
import { isInstalled, Machine } from './machine';

const sailing = '帆船.mp4';
const other = 'another film.mp4';
const broken = 'a list.mp4';
const damaged = 'a damaged film.mp4';
const torn = 'a film without an end.mp4';
const sound = '声音.wma';

let machine: Machine;
let client: Client;
let page: Frame;
let files: CloudFiles;
beforeAll(async () => {
  machine = await Machine.start({ display: true });
  files = await CloudFiles.of(machine.cloudClient());
  const film = await files.find(sailing);
  const folder = film.pdir_key;
  const whole = await files.contentOf(film);
  await uploadFile(files.cloud, { folder, name: other, content: whole });
  // Its pictures and sounds come after their list.
  const start = whole.indexOf('mdat') + 4;
  for (const [name, from] of [
    [damaged, start],
    [torn, start + 15_000],
  ] as const)
    await uploadFile(files.cloud, { folder, name, content: Buffer.from(whole).fill(0, from) });
  await uploadFile(files.cloud, {
    folder,
    name: broken,
    content: Buffer.from('#EXTM3U\nhttp://localhost:9/film\n'),
  });
  const content = await readFile(new URL(`../cloud/seed/kinds/${sound}`, import.meta.url));
  await uploadFile(files.cloud, { folder, name: sound, content });
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(() => machine?.stop());

const open = (name: string) => rowOf(page, name).dblclick(besideName);
const playerWindow = () => machine.windows('class', 'mpv')[0];
const shows = (name: string) =>
  until(() => {
    const window = playerWindow();
    return window && machine.xdotool('getwindowname', window).startsWith(name);
  });

test.skipIf(!isInstalled('mpv'))('films play one after the other in a window of their own', async () => {
  const events = await heard(page, channels.player.eventBroadcast);
  await open(sailing);
  await shows(sailing);
  const picture = machine.screenshot();
  await until(() => !machine.screenshot().equals(picture));
  const running = execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' });
  expect(running).toContain('mpv');

  await open(other);
  await shows(other);
  expect(await events()).toEqual([{ type: 'idle' }]);
  machine.xdotool('windowclose', playerWindow()!);
  await until(async () => (await events()).length === 2);

  await open(sailing);
  await shows(sailing);
  expect(running + client.program.output).not.toContain('harbel_download');
});

test.skipIf(!isInstalled('mpv'))('a sound has a window, too, to stop it with', async () => {
  await open(sound);
  await shows(sound);
});

test.skipIf(!isInstalled('mpv'))('a film that cannot be shown says so, and the next one plays', async () => {
  const failure = page.getByText('视频播放失败：播放器无法播放此视频');
  for (const name of [broken, damaged, torn]) {
    await open(name);
    await failure.waitFor();
    await failure.waitFor({ state: 'hidden' });
  }
  await open(other);
  await shows(other);
  process.kill(Number(machine.xdotool('getwindowpid', playerWindow()!)), 'SIGKILL');
  await failure.waitFor();
});

test.skipIf(!isInstalled('mpv'))(
  "a film plays also when the service's own copy of it can't be had",
  async () => {
    const silent = createServer().listen(0, 'localhost');
    await once(silent, 'listening');
    onTestFinished(() => void silent.close());
    for (const [name, port] of [
      [sailing, 9],
      [other, (silent.address() as AddressInfo).port],
    ] as const) {
      const hd_video_play_info = { https_cospath: `http://localhost:${port}/film` };
      const fields = { hd_video_exists: true, hd_video_play_info };
      await files.cloud.control('PUT', 'faults', [
        { match: { path: '/api/v3/transcode/' }, fields, times: 1 },
      ]);
      await open(name);
      await shows(name);
    }
  },
);

test.skipIf(!isInstalled('mpv'))('of films that are opened together the last one plays', async () => {
  await files.cloud.control('PUT', 'faults', [
    { match: { path: '/api/v3/transcode/' }, delayMs: 700, times: 1 },
  ]);
  // A failure stays as long as it takes to read.
  await page.getByText(/^视频播放失败/).waitFor({ state: 'detached' });
  for (const name of [sailing, sound, other]) await open(name);
  await rowOf(page, other).getByText('打开中...').waitFor();
  await shows(other);
  await expect.poll(() => page.getByText('打开中...').count()).toBe(0);
  expect(await page.getByText(/^视频播放失败/).count()).toBe(0);
});

test.skipIf(!isInstalled('mpv'))('a link that starts the client plays a shared film', async () => {
  const { share_key } = (await files.cloud.control('POST', 'share', { path: sailing })) as {
    share_key: string;
  };
  await client.quit();
  // The link is there long before the account.
  await files.cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, delayMs: 700 }]);
  client = await machine.startClient({ args: [`harbel://playVideo?shareKey=${share_key}`] });
  await shows(sailing);
});

test.skipIf(!isInstalled('mpv'))('a film ends with the account', async () => {
  page = await client.page('index');
  await open(other);
  await shows(other);
  // Else it would soon end by itself.
  await machine.activate(playerWindow()!);
  machine.xdotool('key', 'space');
  await page.getByRole('button', { name: '用户头像' }).click();
  await page.getByRole('button', { name: '退出登录' }).click();
  await page.getByRole('button', { name: '确定' }).click();
  await until(() => !playerWindow());
  page = await client.signIn();
  await open(other);
  await shows(other);
});
