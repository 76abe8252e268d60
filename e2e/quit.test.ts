import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { CloudFiles } from './CloudFiles';
import { besideName, Client, openMainFolder, rowOf, until } from './client';
import { Machine } from './machine';

let machine: Machine;
beforeAll(async () => {
  machine = await Machine.start();
});
// The next journey is another new user's.
afterEach(() => machine.forgetClient());
afterAll(() => machine?.stop());

const startScript = fileURLToPath(new URL('../scripts/start.mjs', import.meta.url));

/** The lines that pages have logged. */
function pageLog(): string {
  const folder = path.join(machine.userData, 'logs');
  const files = readdirSync(folder).filter(name => name.startsWith('harbel-renderer-'));
  return files.map(name => readFileSync(path.join(folder, name), 'utf8')).join('');
}

test('a quit lets every page save, once', async () => {
  const script = machine.run(process.execPath, [startScript, ...machine.clientArgs]);
  const client = await Client.connect(script, machine.userData);
  const index = await client.signIn();
  // A page that is still busy with its start may have no time left to save.
  await index.locator('[data-row-id]:visible').first().waitFor();
  await index.evaluate(
    ([read, log]) =>
      addEventListener('beforeunload', () => {
        const line = `saved with ${vdBridge.ipc.invokeSync(read)}`;
        vdBridge.ipc.send(log, { level: 'info', mod: 'journey', line });
      }),
    [channels.version.getAppVersionSync, channels.log.forwardRendererLog] as const,
  );
  script.signal('SIGTERM');
  script.signal('SIGTERM');
  expect(await script.ended).toBe(0);
  await until(() => !machine.clientProcesses().length);
  expect(pageLog().match(/saved with \d+\.\d+\.\d+/g)).toHaveLength(1);
});

test('a page that hangs delays the quit by three seconds, and a start meanwhile waits for it', async () => {
  const client = await machine.startClient();
  const index = await client.signIn();
  await index.evaluate(() => {
    addEventListener('beforeunload', () => {
      for (;;);
    });
  });
  const from = Date.now();
  const quit = client.quit();
  await wait(500);
  const next = machine.runClient();
  expect(await quit).toBe(0);
  expect(Date.now() - from).toBeGreaterThan(2900);
  expect(client.program.output).toContain('pages were still busy after 3000 ms');
  await next.prints(/content-loaded/);
});

test('a new name that shows already outlives a quit before the service has answered', async () => {
  const cloud = machine.cloudClient();
  const folder = await cloud.fill('/改名', 1);
  const client = await machine.startClient();
  const index = await client.signIn();
  await openMainFolder(index);
  await rowOf(index, '改名').getByText('改名', { exact: true }).click();
  await rowOf(index, '文件 1.txt').click(besideName);
  await cloud.control('PUT', 'faults', [{ match: { name: 'DiskFileRename' }, delayMs: 2000 }]);
  const { keyboard } = index.page();
  await keyboard.press('F2');
  await keyboard.type('五月');
  await keyboard.press('Enter');
  await rowOf(index, '五月.txt').waitFor();
  expect(await client.quit()).toBe(0);
  expect(await (await CloudFiles.of(cloud)).namesIn(folder)).toEqual(['五月.txt']);
});

test('host and browser never outlive each other; without its browser the client starts anew and says so', async () => {
  const first = await machine.startClient();
  await first.page('login');
  first.program.signal('SIGKILL');
  await until(() => machine.clientProcesses().length === 0);

  const startAgain = 75;
  const second = await machine.startClient({ env: { VD_START_AGAIN_CODE: String(startAgain) } });
  await second.page('login');
  process.kill(machine.clientProcesses().find(isBrowser)!, 'SIGKILL');
  expect(await second.program.ended).toBe(startAgain);
  expect(second.program.output).toMatch(/ERROR.*browser/);

  const third = await machine.startClient();
  const login = await third.page('login');
  await (await third.page('notification')).getByText('Harbel 意外退出，已重新启动').waitFor();
  // The page may go before it can answer.
  await login.evaluate(() => void vdBridge.window.close()).catch(() => {});
  expect(await third.program.ended).toBe(0);
});

test('where no tray is, the side bar has the way out', async () => {
  const client = await machine.startClient();
  const index = await client.signIn();
  await index.getByRole('button', { name: '更多' }).first().click();
  // The page may go before it can answer.
  await index
    .getByRole('button', { name: '退出', exact: true })
    .click()
    .catch(() => {});
  expect(await client.program.ended).toBe(0);
});

function isBrowser(pid: number): boolean {
  const commandLine = readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  return commandLine.includes('--remote-debugging-pipe') && !commandLine.includes('--type=');
}
