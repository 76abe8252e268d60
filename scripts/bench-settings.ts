// How long the client's small windows take, and what they cost. Needs a built client: npm run build.

import type { Frame } from 'playwright-core';
import { channels } from '../bridge/channels';
import { invoke } from '../e2e/bridge';
import { type Client, until } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { median } from './drive/figures';
import { memoryOf } from './drive/processMemory';

const runs = 5;
const print = (what: string, value: number, unit: string) =>
  console.log(`${what.padEnd(44)} ${value.toFixed(1).padStart(8)} ${unit}`);

/** From the request to the first paint of the window's page, and the memory that the window adds. */
async function open(client: Client, address: string, request: () => Promise<unknown>) {
  const before = memoryOf(client.program.pid);
  const began = Date.now();
  await request();
  const page = await client.frame(address);
  const painted = await page.waitForFunction(() => {
    const [paint] = performance.getEntriesByName('first-contentful-paint');
    return paint && performance.timeOrigin + paint.startTime;
  });
  const waited = (await painted.jsonValue())! - began;
  return { page, waited, memory: memoryOf(client.program.pid) - before };
}

async function close(page: Frame): Promise<void> {
  await page.page().close();
  await until(() => page.page().isClosed());
}

const machine = await Machine.start({ display: true });
try {
  const client = await machine.startClient();
  const index = await client.enter();
  const site = await index.evaluate(() => vdBuild.siteAddress);
  const windows = {
    settings: () =>
      open(client, '/settings.html', () => invoke(index, channels.settings.openSettings, undefined)),
    empty: () =>
      open(client, `${site}/survey`, () =>
        invoke(index, channels.window.openWebWindow, { url: `${site}/survey`, title: 'Empty' }),
      ),
  };
  const waits = { settings: [] as number[], empty: [] as number[] };
  const memory = { settings: 0, empty: 0 };
  for (let run = 0; run < runs; run += 1) {
    for (const name of ['settings', 'empty'] as const) {
      const opened = await windows[name]();
      waits[name].push(opened.waited);
      memory[name] = opened.memory;
      await close(opened.page);
    }
  }
  const [settings, empty] = [median(waits.settings), median(waits.empty)];
  print(`request to the painted settings, median of ${runs}`, settings, 'ms');
  print('the same for a window with a line of text', empty, 'ms');
  print('settings ÷ that window', settings / empty, '');
  print('memory that the settings add', memory.settings, 'MiB');

  const show = async (title: string) => {
    const began = Date.now();
    await invoke(index, channels.notification.show, { title, body: '' });
    const popup = await client.page('notification');
    await popup.getByText(title).waitFor();
    return Date.now() - began;
  };
  const before = memoryOf(client.program.pid);
  print('request to the first notification', await show('first'), 'ms');
  print('memory that it adds', memoryOf(client.program.pid) - before, 'MiB');
  print('request to the next one', await show('next'), 'ms');
} finally {
  await machine.stop();
}
