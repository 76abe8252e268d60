import { readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest';
import { channels } from '../bridge/channels';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { invoke } from './bridge';
import { CloudFiles } from './CloudFiles';
import type { Machine } from './machine';
import { breaks } from './netlab/breaks';
import { compare, diagnose, moveIn } from './netlab/diagnose';
import { TestNetwork } from './netlab/TestNetwork';
import { Program } from './program';

const { netdiag } = channels;
const { DiskUserInfoGet } = harbelOrdiskClient;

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
  );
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

    await invoke(main, netdiag.open);
    const window = await client.page('network-diag');
    await invoke(main, netdiag.open);
    expect(client.frames().filter(frame => frame.url().includes('network-diag'))).toHaveLength(1);

    const connectivity = await invoke(window, netdiag.runConnectivity);
    expect(connectivity.conclusion).toEqual({ state: 'ok', text: '网络连通正常，未发现问题' });
    expect(connectivity.results.filter(({ state }) => state === 'ok')).toHaveLength(16);
    const upload = await invoke(window, netdiag.runUpload, { includeFolder: false });
    expect(upload.cases.map(({ state, message }) => [state, message])).toEqual(
      upload.cases.map(() => ['ok', expect.any(String)]),
    );
    const download = await invoke(window, netdiag.runDownload);
    expect(download.cases.map(({ state, message }) => [state, message])).toEqual(
      download.cases.map(() => ['ok', expect.any(String)]),
    );
    // The cloud clears up once a second.
    await expect.poll(state).toEqual(before);
    const history = await invoke(window, netdiag.history);
    expect(history.map(({ kind }) => kind)).toEqual(['download', 'upload', 'connectivity']);

    const { link, accessCode } = await invoke(window, netdiag.shareReport, { connectivity });
    const visitor = machine.cloudClient();
    expect((await visitor.ask(link)).body).not.toContain('网络诊断报告');
    await visitor.ask(`${link}?pwd=${accessCode}`);
    expect((await visitor.ask(link)).body).toContain('网络诊断报告');
  });

  test.each(
    breaks.filter(({ name }) => ['web sign-in', 'one domain', 'the client alone is shut out'].includes(name)),
  )('the diagnosis names what is broken: $name', async each => {
    for (const { shown, expected, isSame } of compare(each, await diagnose(machine, network, each)))
      expect(isSame, `${shown}\ninstead of ${expected}`).toBe(true);
  });
}
