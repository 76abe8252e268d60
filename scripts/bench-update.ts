// How long an update takes. Needs a built client: npm run build.
import { spawnSync } from 'node:child_process';
import { closeSync, openSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { channels } from '../bridge/channels';
import { invoke } from '../e2e/bridge';
import { Client } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { clientPacker } from '../e2e/updates/clientPacker';
import { PackageFile } from '../main/update/updater/PackageFile';
import { unpackPackage } from '../main/update/updater/unpackPackage';
import { installRelease } from '../packaging/installRelease';

const print = (what: string, value: string) => console.log(`${what.padEnd(56)} ${value.padStart(12)}`);
const inMs = (ms: number) => `${ms.toFixed(0)} ms`;

/**
 * Awaiting a plain value just goes on, so synchronous work such as spawnSync is timed the same way
 * as a promise. When the work throws, so does this, and no figure is printed.
 */
async function time(work: () => unknown): Promise<number> {
  const began = performance.now();
  await work();
  return performance.now() - began;
}

/** Runs in the client's host, and tells all the time how long its event loop was blocked. */
const tellBlocks = `
  import { monitorEventLoopDelay } from 'node:perf_hooks';
  const loop = monitorEventLoopDelay({ resolution: 1 });
  loop.enable();
  setInterval(() => {
    console.log('blocked for', loop.max / 1e6);
    loop.reset();
  }, 100).unref();`;

const machine = await Machine.start();
const inFolder = (name: string) => path.join(machine.folder, name);
try {
  const pack = clientPacker(machine.folder);
  // The first package is what gets installed below, the second is what the cloud offers as its
  // update. Later paths count on the second lying in the folder "97".
  const old = await pack(96);
  const release = await pack(97);
  const { file, size, version } = release;
  print('size of the package', `${(size / 1e6).toFixed(1)} MB`);
  const cloud = machine.cloudClient();
  const offer = { folder: inFolder('97') };
  await cloud.control('PUT', 'update-offer', offer);

  // The address goes straight to loopback for curl, while the Host header carries the name that
  // the cloud is asked under, so curl needn't resolve that name.
  const url = `http://127.0.0.1:${machine.env.VD_CLOUD_PORT}/client/${version}/${file}`;
  const host = `download.harbel.localhost:${machine.env.VD_CLOUD_PORT}`;
  // Both ends of an HTTP range belong to it: from 0 to 99 asks for 100 bytes.
  const fetchPart = async (from: number, to: number) => {
    const answer = await cloud.ask(`http://${host}/client/${version}/${file}`, {
      headers: { range: `bytes=${from}-${to}` },
    });
    return answer.bytes;
  };
  const download = await time(async () => {
    const fetched = await new PackageFile(machine.folder, release).fetch(fetchPart, () => {});
    await fetched.close();
  });
  // The same package in one plain request is the yardstick. With 300 ms for the download and 100
  // ms here, the line ends in 3.0.
  const bare = await time(() =>
    spawnSync('curl', ['-s', '-H', `Host: ${host}`, '-o', inFolder('copy'), url], { stdio: 'ignore' }),
  );
  print(
    'download, checked; in bare copies over loopback',
    `${inMs(download)}, ${(download / bare).toFixed(1)}`,
  );
  // Opened before the clock starts and closed after it stops, so that only the unpacking counts.
  const packed = openSync(path.join(inFolder('97'), file), 'r');
  const unpack = await time(() => unpackPackage(packed, inFolder('unpacked')));
  closeSync(packed);
  const unzip = await time(() =>
    spawnSync('unzip', ['-q', path.join(inFolder('97'), file), '-d', inFolder('unzipped')]),
  );
  print('unpacking onto the disk; in times of unzip', `${inMs(unpack)}, ${(unpack / unzip).toFixed(1)}`);

  await installRelease(old, inFolder('96'), inFolder('installed'));
  // Must run before each start and before the restart: a port file found afterwards then comes
  // from the new run and not from the one before. The first start has none to remove, which force
  // allows.
  const forgetPort = () => rmSync(path.join(machine.userData, 'browser/DevToolsActivePort'), { force: true });
  const painted = async (client: Client) => {
    const page = await client.page('index');
    await page.waitForFunction(() => document.querySelector('.storage-button'));
  };
  const start = async (env?: NodeJS.ProcessEnv) => {
    forgetPort();
    const program = machine.run(inFolder('installed/harbel'), machine.clientArgs, env);
    return Client.connect(program, machine.userData);
  };

  // Takes the offer back, so that the client can start and settle without an update. It returns
  // once the position in the output is noted.
  await cloud.control('PUT', 'update-offer', {});
  // Node splits NODE_OPTIONS at spaces, so the script has to be encoded to stay one argument.
  const client = await start({
    NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(tellBlocks)}`,
  });
  const page = await client.enter();
  await painted(client);
  await wait(5000); // What a start does afterwards isn't the update's.
  // Whatever was reported up to here belongs to the start and is cut off below.
  const before = client.program.output.length;
  await cloud.control('PUT', 'update-offer', offer);
  await invoke(page, channels.app.checkUpdate);
  await invoke(page, channels.autoUpdate.downloadUpdate);
  const button = page.getByRole('button', { name: '重启完成更新' });
  await button.waitFor();
  const blocks = client.program.output.slice(before).matchAll(/blocked for ([\d.]+)/g);
  // Each report holds the longest delay since the one before, so the largest of them covers the
  // whole download.
  const longest = Math.max(...[...blocks].map(([, ms]) => Number(ms)));
  print("longest block of the host's event loop (goal 50 ms)", inMs(longest));

  // Kept outside the timed work, which answers only its duration: the next measurement has to quit
  // this restarted client.
  let updated = client;
  const restart = await time(async () => {
    forgetPort();
    await button.click();
    updated = await Client.connect(client.program, machine.userData);
    await painted(updated);
  });
  // Ends at the same sign as the restart, the storage button, so the two compare. A restart of
  // 3000 ms against 2000 ms here prints 1.5.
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
