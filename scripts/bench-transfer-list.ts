// What it costs the transfer page to show how ten uploads move, however many wait below them. Needs a built client:
// npm run build. The figures say most on an idle machine.
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import type { TransferTaskSnapshot } from '../common/transferTask';
import { Machine } from '../e2e/machine';
import { FilesPage } from './drive/FilesPage';
import { longestOf, median } from './drive/figures';

declare global {
  var store: { dispatch: (action: { type: string; payload?: TransferTaskSnapshot[] }) => void };
}

const sizes = [200, 2000, 50_000];
const moving = 10;
const batches = 25;
/** In milliseconds, and a little more than the page leaves between two drawings. */
const pause = 300;

const upload = (at: number, loadedBytes = 0): TransferTaskSnapshot => ({
  id: `bench-${at}`,
  kind: 'normal',
  direction: 'upload',
  name: `文件 ${at}.bin`,
  totalBytes: 2 ** 30,
  loadedBytes,
  bytesPerSec: 2 ** 20,
  status: at < moving ? 'running' : 'queued',
  errorMessage: null,
  createdAt: at + 1,
});

/** The page hands its store to nobody, but React knows in what its elements stand. */
const takeStore = (frame: Frame) =>
  frame.evaluate(() => {
    const entry = document.querySelector('.side-entry')!;
    let fiber = Object.entries(entry).find(([name]) => name.startsWith('__reactFiber'))![1];
    while (!fiber.memoizedProps.store) fiber = fiber.return;
    globalThis.store = fiber.memoizedProps.store;
  });

const fill = (frame: Frame, count: number) =>
  frame.evaluate(
    tasks => {
      store.dispatch({ type: 'transfer/reset' });
      store.dispatch({ type: 'transfer/tasksUpserted', payload: tasks });
    },
    Array.from({ length: count }, (_, at) => upload(at)),
  );

/** Ten tasks report at once. Answers how many rows that has drawn again when the page has rested. */
const progress = (frame: Frame, batch: number) =>
  frame.evaluate(
    async ({ tasks, pause }) => {
      // React gives a row that it draws again a new record of what it has drawn.
      const before = Array.from(document.querySelectorAll('.transfer-row'), row => {
        const name = Object.keys(row).find(name => name.startsWith('__reactProps')) as keyof Element;
        return { row, name, drawing: row[name] };
      });
      store.dispatch({ type: 'transfer/tasksUpserted', payload: tasks });
      await new Promise(resolve => setTimeout(resolve, pause));
      return before.filter(({ row, name, drawing }) => row[name] !== drawing).length;
    },
    { tasks: Array.from({ length: moving }, (_, at) => upload(at, batch * 2 ** 21)), pause },
  );

const machine = await Machine.start();
try {
  const frame = await (await machine.startClient()).signIn();
  const page = new FilesPage(frame);
  const session = await frame.page().context().newCDPSession(frame.page());
  // Counts what the page's thread does, and not how long it waits for a busy processor.
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  const workOf = async (act: () => Promise<unknown>) => {
    const before = await worked();
    await act();
    return (await worked()) - before;
  };
  /** What a batch costs on the open page, in milliseconds, and the most rows that one has drawn again. */
  const watchBatches = async () => {
    const idle: number[] = [];
    const busy: number[] = [];
    const drawn: number[] = [];
    for (let batch = 1; batch <= batches; batch += 1) {
      idle.push(await workOf(() => wait(pause)));
      busy.push(await workOf(async () => drawn.push(await progress(frame, batch))));
    }
    return { ms: median(busy) - median(idle), drawn: Math.max(...drawn) };
  };

  const measure = async (size: number) => {
    await page.open();
    await fill(frame, size);
    // New tasks are written down after a while.
    await wait(8000);
    const unseen = await watchBatches();
    await frame.locator('.side-entry', { hasText: '传输' }).click();
    const { ms, drawn } = await watchBatches();
    let isScrolling = true;
    const meanwhile = (async () => {
      for (let batch = batches; isScrolling; batch += 1) await progress(frame, batch);
    })();
    const watched = [...(await page.scroll()).values()].flat();
    isScrolling = false;
    await meanwhile;
    return { ms: ms - unseen.ms, drawn, longest: longestOf(...watched) };
  };

  await page.open();
  await takeStore(frame);
  // The browser has to learn the page's code first.
  await measure(sizes[0]!);
  let least: number | undefined;
  for (const size of sizes) {
    const { ms, drawn, longest } = await measure(size);
    least ??= ms;
    console.log(
      [
        `${size} tasks`.padEnd(12),
        `${ms.toFixed(1)} ms a batch, ${(ms / least).toFixed(2)} × that of ${sizes[0]} (goal: under 2)`,
        `${drawn} rows drawn again`,
        `longest frame while scrolling ${longest.toFixed(0)} ms (goal: 50)`,
      ].join('   '),
    );
  }
} finally {
  await machine.stop();
}
