import { hash } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { fileURLToPath } from 'node:url';
import type { Frame } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest';
import { channels } from '../bridge/channels';
import { createFolder } from '../cloud/client/createFolder';
import { uploadFile } from '../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { harbelShare } from '../common/wire/harbelShare';
import { invoke } from './bridge';
import { CloudFiles } from './CloudFiles';
import { type Client, demoAccount } from './client';
import { Machine } from './machine';
import { breaks } from './netlab/breaks';
import { compare, diagnose, moveIn } from './netlab/diagnose';
import { TestNetwork } from './netlab/TestNetwork';
import { patience } from './patience';
import { Program } from './program';

const { netdiag } = channels;
const { DiskUserInfoGet, DiskRecycleList } = harbelOrdiskClient;
const { HarbelShareList } = harbelShare;

const network = TestNetwork.current();
if (network) journeys(network);
else {
  test.skipIf(!TestNetwork.isPossible())(
    'the journeys of the network diagnosis, in a test network',
    async () => {
      const { network, stop } = await TestNetwork.start({ line: '150mbit' });
      onTestFinished(stop);
      const again = ['npx', 'vitest', 'run', fileURLToPath(import.meta.url)];
      const [command, ...args] = network.commandIn('home', again);
      const journeys = new Program(command!, args, { ...process.env, ...network.env });
      onTestFinished(() => journeys.kill());
      expect(await journeys.ended, journeys.output).toBe(0);
    },
    10 * patience,
  );

  test.each([
    {
      when: 'somebody signs out, not even what the client has not heard of',
      async end({ main }: Scene) {
        await invoke(main, channels.auth.logout);
      },
      losses: ['DiskDirCreate', 'DiskDirFileBatchDeleteEx'],
    },
    {
      when: 'the client is killed and starts again',
      async end({ machine }: Scene) {
        await machine.killClient();
        await machine.startClient({ env: { TMPDIR: machine.folder } });
      },
      losses: [],
    },
    {
      when: 'the client is killed and starts again, but for what somebody has put there',
      async end({ machine, files }: Scene) {
        await machine.killClient();
        const { cloud } = files;
        const { folders } = await files.list();
        const { dir_key, dir_name } = folders.find(({ dir_name }) => dir_name.includes('上传测速'))!;
        const part = await createFolder(cloud, dir_key, 'up-small');
        const content = Buffer.from('mine');
        await uploadFile(cloud, { folder: part, name: 'small_001.bin', content });
        await uploadFile(cloud, { folder: dir_key, name: 'mine.txt', content });
        await machine.startClient({ env: { TMPDIR: machine.folder } });
        return { [dir_name]: '', [`${dir_name}/mine.txt`]: hash('sha1', content) };
      },
      losses: [],
    },
  ])('nothing of an upload test stays when $when', async ({ end, losses }) => {
    const { machine, client, main, files } = await scene();
    const page = { start: 0, count: 1, sort_field: 0, reverse_order: false };
    const state = async () => [
      await files.tree(),
      await files.cloud.call(DiskRecycleList, page),
      readdirSync(machine.folder).filter(name => name.includes('netdiag')),
    ];
    const before = await state();
    const faults = losses.map(name => ({ match: { name }, times: 1, after: true }));
    await files.cloud.control('PUT', 'faults', faults);
    await invoke(main, netdiag.open);
    const window = await client.page('network-diag');
    // The window closes before the answer comes.
    invoke(window, netdiag.runUpload, { includeFolder: false }).catch(() => {});
    await expect.poll(async () => await files.tree()).not.toEqual(before[0]);
    const kept = await end({ machine, client, main, files });
    const [tree, ...others] = before;
    await expect.poll(state).toEqual([{ ...tree, ...kept }, ...others]);
  });

  test('a slow line gets a smaller test file, and whoever comes back to the window can stop it', async () => {
    const { client, main, files } = await scene();
    await files.clear();
    await files.cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 20_000 }]);
    const open = async () => {
      await invoke(main, netdiag.open);
      return client.page('network-diag');
    };
    const first = await open();
    await first.getByRole('tab', { name: '下载速度诊断' }).click();
    await first.getByRole('button', { name: '开始测速' }).filter({ visible: true }).click();
    await first.getByText('/ 64.0 MB').waitFor();
    await first.evaluate('window.close()').catch(() => {});
    await expect.poll(() => client.frames().includes(first)).toBe(false);
    const window = await open();
    await expect(invoke(window, netdiag.runConnectivity)).rejects.toThrow('另一项诊断正在进行');
    await window.getByText(/正在生成测试文件并上传到云端 · .* \/ \d\.\d MB/).waitFor();
    await window.getByRole('button', { name: '停止测速' }).click();
    await window.getByText('Harbel下载测速未完成：已停止').first().waitFor();
    expect(await files.tree()).toEqual({});
  });

  test('a report that gets no code is not shared', async () => {
    const { machine, main } = await scene();
    const cloud = machine.cloudClient();
    await cloud.signIn(demoAccount);
    const shares = () => cloud.call(HarbelShareList, { offset: 0, size: 20, order: 0 });
    const before = await shares();
    await cloud.control('PUT', 'faults', [{ match: { name: 'HarbelSharePwdCreate' }, status: 500 }]);
    const conclusion = { state: 'ok', text: '' } as const;
    const connectivity = { target: '', results: [], conclusion, startedAt: 0, finishedAt: 1 };
    const sharing = invoke(main, netdiag.shareReport, { connectivity });
    await expect(sharing).rejects.toThrow('设置提取码失败，已取消本次分享');
    expect(await shares()).toEqual(before);
  });
}

interface Scene {
  machine: Machine;
  client: Client;
  main: Frame;
  files: CloudFiles;
}

async function scene(): Promise<Scene> {
  const machine = await Machine.start();
  onTestFinished(() => machine.stop());
  const client = await machine.startClient({ env: { TMPDIR: machine.folder } });
  const main = await client.signIn();
  return { machine, client, main, files: await CloudFiles.of(machine.cloudClient()) };
}

function journeys(network: TestNetwork): void {
  let machine: Machine;
  beforeAll(async () => {
    machine = await moveIn(network);
  });
  afterEach(() => machine.forgetClient());
  afterAll(() => machine?.stop());

  test('all three diagnoses find a healthy line, leave nothing behind, and can be handed on', async () => {
    const client = await machine.startClient();
    const main = await client.signIn();
    const files = await CloudFiles.of(machine.cloudClient());
    const state = async () => {
      const { used_space } = await files.cloud.call(DiskUserInfoGet, {});
      const inBlobs = { recursive: true, withFileTypes: true } as const;
      const blobs = readdirSync(`${machine.env.VD_CLOUD_DATA}/blobs`, inBlobs).filter(each => each.isFile());
      const scratch = readdirSync(tmpdir()).filter(name => name.includes('netdiag'));
      return { used_space, blobs: blobs.length, scratch, tree: await files.tree() };
    };
    const before = await state();

    await invoke(main, channels.settings.openSettings, { section: 'about' });
    const settings = await client.page('settings');
    const open = settings.getByRole('group', { name: '网络诊断' }).getByRole('button');
    await open.click();
    const window = await client.page('network-diag');
    await open.click();
    await window.getByRole('button', { name: '一键诊断' }).click();
    await window.getByText('一键诊断中 （3/3）下载测速').waitFor({ timeout: 200_000 });
    await window.getByRole('button', { name: '一键诊断' }).waitFor();
    expect(client.frames().filter(frame => frame.url().includes('network-diag'))).toHaveLength(1);
    // All network work is the host's.
    const cloud = `http://www.harbel.localhost:${machine.env.VD_CLOUD_PORT}`;
    await expect(window.evaluate(address => fetch(address, { mode: 'no-cors' }), cloud)).rejects.toThrow();

    const verdictOf = async (tab: string) => {
      await window.getByRole('tab', { name: tab }).click();
      return window.getByRole('status').filter({ visible: true }).innerText();
    };
    expect(await verdictOf('连通性诊断')).toContain('网络连通正常，未发现问题');
    expect(await verdictOf('上传速度诊断')).toMatch(/Harbel上传 [\d.]+ MB/);
    expect(await verdictOf('下载速度诊断')).toMatch(/Harbel下载 [\d.]+ MB/);
    // The cloud clears up once a second.
    await expect.poll(state).toEqual(before);
    const [, upload, connectivity] = await invoke(window, netdiag.history);
    expect(connectivity?.summary).toContain('16 通过 / 0 警告 / 0 失败 / 1 跳过');
    expect(upload?.kind).toBe('upload');

    await window.getByRole('button', { name: '分享结果' }).click();
    const [link, accessCode] = await Promise.all(
      ['分享链接', '提取码'].map(name => window.getByRole('textbox', { name }).inputValue()),
    );
    const visitor = machine.cloudClient();
    expect((await visitor.ask(link!)).body).not.toContain('网络诊断报告');
    await visitor.ask(`${link}?pwd=${accessCode}`);
    expect((await visitor.ask(link!)).body).toContain('网络诊断报告');
  });

  test.each(
    breaks.filter(({ name }) =>
      [
        'web sign-in',
        'web sign-in with a certificate of its own',
        'proxy that wants a sign-in',
        'DNS names somebody else',
        'one domain',
        'the client alone is shut out',
      ].includes(name),
    ),
  )('the diagnosis names what is broken: $name', async each => {
    for (const { shown, expected, isSame } of compare(each, await diagnose(machine, network, each)))
      expect(isSame, `${shown}\ninstead of ${expected}`).toBe(true);
  });
}
