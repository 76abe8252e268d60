import { readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest';
import { channels } from '../bridge/channels';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { invoke } from './bridge';
import { CloudFiles } from './CloudFiles';
import { Machine } from './machine';
import { breaks } from './netlab/breaks';
import { compare, diagnose, moveIn } from './netlab/diagnose';
import { TestNetwork } from './netlab/TestNetwork';
import { Program } from './program';

const { netdiag } = channels;
const { DiskUserInfoGet, DiskRecycleList } = harbelOrdiskClient;

const network = TestNetwork.current();
if (network) journeys(network);
else {
  test.skipIf(!TestNetwork.isPossible())(
    'the journeys of the network diagnosis, in a test network',
    async () => {
      const { network, stop } = await TestNetwork.start({ line: '400mbit' });
      onTestFinished(stop);
      const again = ['npx', 'vitest', 'run', fileURLToPath(import.meta.url)];
      const [command, ...args] = network.commandIn('home', again);
      const journeys = new Program(command!, args, { ...process.env, ...network.env });
      onTestFinished(() => journeys.kill());
      expect(await journeys.ended, journeys.output).toBe(0);
    },
    600_000,
  );

  test('a sign-out ends an upload test, and nothing of it stays, not even what the client has not heard of', async () => {
    const machine = await Machine.start();
    onTestFinished(() => machine.stop());
    const client = await machine.startClient();
    const main = await client.signIn();
    const files = await CloudFiles.of(machine.cloudClient());
    const page = { start: 0, count: 1, sort_field: 0, reverse_order: false };
    const state = async () => [await files.tree(), await files.cloud.call(DiskRecycleList, page)];
    const before = await state();
    const answers = ['DiskDirCreate', 'DiskDirFileBatchDeleteEx'];
    const losses = answers.map(name => ({ match: { name }, times: 1, after: true }));
    await files.cloud.control('PUT', 'faults', losses);
    await invoke(main, netdiag.open);
    const window = await client.page('network-diag');
    // The window closes before the answer comes.
    invoke(window, netdiag.runUpload, { includeFolder: false }).catch(() => {});
    await expect.poll(state).not.toEqual(before);
    await invoke(main, channels.auth.logout);
    await expect.poll(state).toEqual(before);
  });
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
    await window.getByRole('button', { name: '一键诊断' }).waitFor({ timeout: 100_000 });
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
      ['分享链接', '访问码'].map(name => window.getByRole('textbox', { name }).inputValue()),
    );
    const visitor = machine.cloudClient();
    expect((await visitor.ask(link!)).body).not.toContain('网络诊断报告');
    await visitor.ask(`${link}?pwd=${accessCode}`);
    expect((await visitor.ask(link!)).body).toContain('网络诊断报告');
  });

  test.each(
    breaks.filter(({ name }) =>
      ['web sign-in', 'proxy that wants a sign-in', 'one domain', 'the client alone is shut out'].includes(
        name,
      ),
    ),
  )('the diagnosis names what is broken: $name', async each => {
    for (const { shown, expected, isSame } of compare(each, await diagnose(machine, network, each)))
      expect(isSame, `${shown}\ninstead of ${expected}`).toBe(true);
  });
}
