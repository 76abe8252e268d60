import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { cloudAt } from '../cloud/server';
import { Client, until } from './client';
import { lastingPort } from './lastingPort';
import { dist, Machine } from './machine';

const port = lastingPort;
let machine: Machine;
beforeAll(async () => {
  machine = await Machine.start({ port });
  // Here the start script brings its own.
  await machine.cloud.kill();
});
afterEach(() => machine.forgetClient());
afterAll(() => machine?.stop());

const startScript = fileURLToPath(new URL('../scripts/start.mjs', import.meta.url));
const start = () => machine.run(process.execPath, [startScript, ...machine.clientArgs]);
const isRunning = (pid: number) => existsSync(`/proc/${pid}`);

test('a cloud that was killed is replaced under the running client, and ends with it', async () => {
  const script = start();
  const client = await Client.connect(script, machine.userData);
  await client.page('login');
  const first = await until(() => cloudAt(port));
  process.kill(first, 'SIGKILL');
  const second = await until(async () => {
    const pid = await cloudAt(port);
    return pid === first ? undefined : pid;
  });
  expect(await client.quit()).toBe(0);
  await until(() => !isRunning(second));
});

test('a quit in the first moment of a start leaves nothing running', async () => {
  const script = start();
  const children = () => readFileSync(`/proc/${script.pid}/task/${script.pid}/children`, 'utf8').trim();
  const cloud = Number(await until(children));
  script.signal('SIGINT');
  await script.ended;
  await until(() => !isRunning(cloud));
});

test('a cloud that runs already serves the client, whatever its port', async () => {
  const folder = machine.env.VD_CLOUD_DATA!;
  // It would take its last port again.
  rmSync(path.join(folder, 'cloud.json'));
  const cloud = machine.run(process.execPath, [path.join(dist, 'cloud/index.js'), '--port=0']);
  await cloud.prints(/cloud ready/);
  const client = await Client.connect(start(), machine.userData);
  await client.enter();
  expect(await client.quit()).toBe(0);
  await cloud.kill();
});

test('a damaged database is told in one line, and a stray file doesn’t matter', async () => {
  const folder = path.join(machine.folder, 'damaged');
  const run = () =>
    machine.run(process.execPath, [path.join(dist, 'cloud/index.js'), '--port=0', `--data-dir=${folder}`]);
  mkdirSync(path.join(folder, 'blobs'), { recursive: true });
  writeFileSync(path.join(folder, 'blobs/stray'), '');
  const database = path.join(folder, 'cloud.db');
  writeFileSync(database, 'damaged'.repeat(1000));
  const damaged = run();
  expect(await damaged.ended).toBe(1);
  expect(damaged.output).toMatch(/^.*not a database.*move .*damaged away.*\n$/);

  rmSync(database);
  await run().prints(/cloud ready/);
});
