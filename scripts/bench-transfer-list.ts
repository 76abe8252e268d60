// What it costs the transfer page to show how ten uploads move, however many wait below them. Needs a built client:
// npm run build. The figures say most on an idle machine.
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import type { TransferTaskSnapshot } from '../common/transferTask';
import { Machine } from '../e2e/machine';
import { FilesPage } from './drive/FilesPage';
import { longestOf } from './drive/figures';

declare global {
  var store: { dispatch: (action: { type: string; payload?: TransferTaskSnapshot[] }) => void };
}

const sizes = [200, 2000, 50_000];
const moving = 10;
const batches = 40;
/** In milliseconds, and a little more than the page leaves between two drawings. */
const pause = 300;

const upload = (at: number): TransferTaskSnapshot => ({
  id: `bench-${at}`,
  kind: 'normal',
  direction: 'upload',
  name: `文件 ${at}.bin`,
  totalBytes: 2 ** 30,
  loadedBytes: 0,
  bytesPerSec: 2 ** 20,
  status: at < moving ? 'running' : 'queued',
  errorMessage: null,
  createdAt: at + 1,
});

/** The page hands its store to nobody, but React knows it. */
const takeStore = (frame: Frame) =>
  frame.evaluate(() => {
    const app = document.querySelector('#app')!;
    const root = Object.entries(app).find(([name]) => name.startsWith('__reactContainer'))!;
    let fiber = root[1];
    while (!fiber.memoizedProps?.store) fiber = fiber.child;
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

/** Answers how long the store took for all batches, and how many rows each of them has drawn again. */
const progress = (frame: Frame, batches: number) =>
  frame.evaluate(
    async ({ tasks, batches, pause }) => {
      const drawn: number[] = [];
      let storing = 0;
      for (let batch = 1; batch <= batches; batch += 1) {
        // React gives a row that it draws again a new record of what it has drawn.
        const before = Array.from(document.querySelectorAll('.transfer-row'), row => {
          const name = Object.keys(row).find(name => name.startsWith('__reactProps')) as keyof Element;
          return { row, name, drawing: row[name] };
        });
        const startedAt = performance.now();
        store.dispatch({
          type: 'transfer/tasksUpserted',
          payload: tasks.map(task => ({ ...task, loadedBytes: batch * 2 ** 21 })),
        });
        storing += performance.now() - startedAt;
        await new Promise(resolve => setTimeout(resolve, pause));
        drawn.push(before.filter(({ row, name, drawing }) => row[name] !== drawing).length);
      }
      return { storing, drawn };
    },
    { tasks: Array.from({ length: moving }, (_, at) => upload(at)), batches, pause },
  );

const machine = await Machine.start();
try {
  const frame = await (await machine.startClient()).signIn();
  const page = new FilesPage(frame);
  const session = await frame.page().context().newCDPSession(frame.page());
  await session.send('Performance.enable');
  /** How long the page has worked, in milliseconds. */
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000;
  };
  const workOf = async <Answer>(act: () => Promise<Answer>): Promise<[ms: number, Answer]> => {
    const before = await worked();
    const answer = await act();
    return [(await worked()) - before, answer];
  };

  await frame.locator('.side-entry', { hasText: '传输' }).click();
  await takeStore(frame);
  let least = 0;
  for (const size of sizes) {
    await fill(frame, size);
    await frame.getByRole('tab', { name: '上传' }).click();
    // The new tasks are written down.
    await wait(8000);
    await progress(frame, 10);
    const [idle] = await workOf(() => wait(batches * pause));
    const [busy, { storing, drawn }] = await workOf(() => progress(frame, batches));
    const ms = (busy - idle - storing) / batches;
    least ||= ms;
    const scrolling = progress(frame, batches);
    const watched = [...(await page.scroll()).values()].flat();
    await scrolling;
    console.log(
      [
        `${size} tasks`.padEnd(14),
        `${ms.toFixed(1)} ms a batch`,
        `${(ms / least).toFixed(2)} × that of ${sizes[0]} (goal: under 2)`,
        `${Math.max(...drawn)} rows drawn again`,
        `longest frame while scrolling ${longestOf(...watched).toFixed(0)} ms (goal: 50)`,
      ].join('   '),
    );
  }
} finally {
  await machine.stop();
}
