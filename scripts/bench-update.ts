// How long an update takes. Needs a built client: npm run build.
import { spawnSync } from 'node:child_process';
import { closeSync, openSync, rmSync } from 'node:fs';
import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { fileURLToPath } from 'node:url';
import { Client } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { PackageFile } from '../main/update/updater/PackageFile';
import { unpackPackage } from '../main/update/updater/unpackPackage';
import { clientFiles } from './release/clientFiles';
import { installRelease } from './release/installRelease';
import { releaseKey, writeRelease } from './release/writeRelease';

const print = (what: string, value: string) => console.log(`${what.padEnd(56)} ${value.padStart(12)}`);
const inMs = (ms: number) => `${ms.toFixed(0)} ms`;

async function time(work: () => unknown): Promise<number> {
  const began = performance.now();
  await work();
  return performance.now() - began;
}

const machine = await Machine.start();
const inFolder = (name: string) => path.join(machine.folder, name);
try {
  const files = clientFiles(fileURLToPath(new URL('..', import.meta.url)));
  const key = releaseKey(inFolder('key.pem'));
  const pack = (build: number) =>
    writeRelease({
      version: `1.0.0.${build}`,
      commit: '',
      notes: '',
      files,
      key,
      into: inFolder(`${build}`),
    });
  const old = await pack(96);
  const release = await pack(97);
  const { file, size, version } = release;
  print('size of the package', `${(size / 1e6).toFixed(1)} MB`);
  const cloud = machine.cloudClient();
  await cloud.control('PUT', 'update-offer', { folder: inFolder('97') });

  const url = `http://127.0.0.1:${machine.env.VD_CLOUD_PORT}/client/${version}/${file}`;
  const host = `download.harbel.localhost:${machine.env.VD_CLOUD_PORT}`;
  const fetchPart = async (from: number, to: number) => {
    const answer = await cloud.ask(`http://${host}/client/${version}/${file}`, {
      headers: { range: `bytes=${from}-${to}` },
    });
    return answer.bytes;
  };
  const loop = monitorEventLoopDelay({ resolution: 1 });
  loop.enable();
  const download = await time(async () => {
    const fetched = await new PackageFile(inFolder('updates'), release).fetch(fetchPart, () => {});
    await fetched.close();
  });
  const bare = await time(() =>
    spawnSync('curl', ['-s', '-H', `Host: ${host}`, '-o', inFolder('copy'), url], { stdio: 'ignore' }),
  );
  print(
    'download, checked; in bare copies over loopback',
    `${inMs(download)}, ${(download / bare).toFixed(1)}`,
  );
  loop.reset();
  const packed = openSync(path.join(inFolder('97'), file), 'r');
  const unpack = await time(() => unpackPackage(packed, inFolder('unpacked')));
  const longest = loop.max / 1e6;
  closeSync(packed);
  const unzip = await time(() =>
    spawnSync('unzip', ['-q', path.join(inFolder('97'), file), '-d', inFolder('unzipped')]),
  );
  print('unpacking onto the disk; in times of unzip', `${inMs(unpack)}, ${(unpack / unzip).toFixed(1)}`);
  print('longest block of the event loop meanwhile (goal 50 ms)', inMs(longest));

  await installRelease(old, inFolder('96'), inFolder('installed'));
  const forgetPort = () => rmSync(path.join(machine.userData, 'browser/DevToolsActivePort'), { force: true });
  const painted = async (client: Client) => {
    const page = await client.page('index');
    await page.waitForFunction(() => document.querySelector('.storage-button'));
  };
  const start = async () => {
    forgetPort();
    const program = machine.run(inFolder('installed/harbel'), machine.clientArgs);
    const client = await Client.connect(program, machine.userData);
    return client;
  };
  const client = await start();
  const page = await client.enter();
  const button = page.getByRole('button', { name: '重启完成更新' });
  await button.waitFor();
  let updated = client;
  const restart = await time(async () => {
    forgetPort();
    await button.click();
    updated = await Client.connect(client.program, machine.userData);
    await painted(updated);
  });
  const again = await time(async () => {
    await updated.quit();
    await painted(await start());
  });
  print(
    'click to the new window; in times of quit and start',
    `${inMs(restart)}, ${(restart / again).toFixed(1)}`,
  );
} finally {
  await machine.stop();
}
