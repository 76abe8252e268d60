// How long a person waits for a window, and a page for the host. Needs a built client: npm run build.
import '../bridge/page/globals';
import { channels } from '../bridge/channels';
import { type Client, demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { median } from './drive/figures';
import { memoryOf } from './drive/processMemory';
import { bareStart } from './start/bareStart';
import { ClockedClient } from './start/ClockedClient';

const print = (what: string, ms: number, goal = '') =>
  console.log(`${what.padEnd(44)} ${ms.toFixed(1).padStart(8)} ms   ${goal}`);

/** When the main window's frame, with the account in it, was on the screen. */
async function framePainted(client: Client): Promise<number> {
  const index = await client.page('index');
  const seen = await index.waitForFunction(() => document.querySelector('.storage-button') && Date.now());
  return (await seen.jsonValue()) as number;
}

/** In turns with the browser alone, so that both meet the same machine. */
async function compareWithBareBrowser(): Promise<void> {
  const machine = await Machine.start({ display: true });
  try {
    const client = await machine.startClient();
    await client.enter();
    await client.quit();
    const clocked = new ClockedClient(machine);
    const bare: number[] = [];
    const usable: number[] = [];
    for (let run = 0; run < 6; run += 1) {
      const times = [await bareStart(machine), await clocked.start()] as const;
      // The first ones fill caches.
      if (!run) continue;
      bare.push(times[0]);
      usable.push(times[1]);
    }
    print('browser alone to its first paint, median of 5', median(bare));
    print('start to a usable main window, median of 5', median(usable));
    const ratio = median(usable) / median(bare);
    console.log(
      `${'the same, as a multiple of the browser alone'.padEnd(44)} ${ratio.toFixed(2).padStart(8)}      at most 2.5`,
    );
  } finally {
    await machine.stop();
  }
}

await compareWithBareBrowser();
const machine = await Machine.start();
try {
  const starts: number[] = [];
  for (let run = 0; run < 5; run += 1) {
    const began = Date.now();
    const client = await machine.startClient();
    const login = await client.page('login');
    const painted = await login.waitForFunction(() => {
      const [paint] = performance.getEntriesByName('first-contentful-paint');
      return paint && performance.timeOrigin + paint.startTime;
    });
    starts.push((await painted.jsonValue())! - began);
    await client.quit();
  }
  print('start to the first painted window, median of 5', median(starts));

  let client = await machine.startClient();
  const login = await client.page('login');
  const account = login.frameLocator('iframe').locator(`button[value="${demoAccount}"]`);
  const clicked = await account.evaluate((button: HTMLButtonElement) => {
    setTimeout(() => button.click());
    return Date.now();
  });
  print('click on the account to the painted frame', (await framePainted(client)) - clicked);

  const frames: number[] = [];
  for (let run = 0; run < 5; run += 1) {
    await client.quit();
    const began = Date.now();
    client = await machine.startClient();
    frames.push((await framePainted(client)) - began);
  }
  print('start to the painted frame, median of 5', median(frames), 'under 1,000');
  console.log(
    `${'memory of all processes'.padEnd(44)} ${memoryOf(client.program.pid).toFixed(0).padStart(8)} MiB  200`,
  );

  const page = await client.page('index');
  // The runner of this script marks named functions, and the page doesn't know how.
  await page.evaluate('globalThis.__name = named => named');
  const { get, set } = channels.storage;
  const waits = await page.evaluate(
    async ([get, set, getVersion]) => {
      const time = async (work: () => unknown) => {
        const start = performance.now();
        await work();
        return performance.now() - start;
      };
      const requests: number[] = [];
      const reads: number[] = [];
      for (let call = 0; call < 1000; call += 1) {
        requests.push(await time(() => vdBridge.tab.listTabs()));
        reads.push(await time(() => vdBridge.ipc.invokeSync(getVersion)));
      }
      vdBridge.ipc.send(set, { key: 'bench', value: 'x'.repeat(1024 * 1024) });
      vdBridge.ipc.invokeSync(getVersion);
      return { requests, reads, large: await time(() => vdBridge.ipc.invokeSync(get, 'bench')) };
    },
    [get, set, channels.version.getAppVersionSync] as const,
  );
  print('a request, median of 1000', median(waits.requests));
  print('a synchronous read, median of 1000', median(waits.reads));
  print('a synchronous read of 1 MiB', waits.large);
} finally {
  await machine.stop();
}
