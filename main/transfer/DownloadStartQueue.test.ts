import { expect, test, vi } from 'vitest';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import { Signal } from '../../shell/signal';
import type { ShellPage } from '../../shell/types';
import { DownloadStartQueue } from './DownloadStartQueue';

const turn = () => new Promise(resolve => setImmediate(resolve));

function open() {
  const page = { destroyed: false, navigated: new Signal<[string]>(), closed: new Signal() };
  const pageGone = new Signal<[ShellPage, string, number | undefined]>();
  const stop = vi.fn((_taskId: string) => Promise.resolve(true));
  const queue = new DownloadStartQueue({ app: { pageGone }, stop });
  const releases = new Map<string, () => void>();
  const answers: Record<string, unknown> = {};
  const enqueue = async (id: string, { expiresAt = Infinity, status = 'running', key = id } = {}) => {
    const answer = await queue.enqueue({
      owner: page as unknown as ShellPage,
      snapshot: { id, status: 'running' } as TransferTaskSnapshot,
      expiresAt,
      start(release) {
        releases.set(key, release);
        return { id, status } as TransferTaskSnapshot;
      },
    });
    answers[key] = answer && (answer.errorCode ?? answer.status);
  };
  const started = () => [...releases.keys()];
  return { page: page as typeof page & ShellPage, queue, stop, releases, answers, enqueue, started };
}

test('downloads start in their order, as many at once as may', async () => {
  const { queue, releases, answers, enqueue, started } = open();
  void enqueue('refused', { status: 'failed' });
  void enqueue('late', { expiresAt: Date.now() });
  for (const id of ['a', 'b', 'c', 'd']) void enqueue(id);
  void enqueue('b', { key: 'b again' });
  await turn();
  expect(started()).toEqual(['refused', 'a']);
  expect(answers).toEqual({ refused: 'failed', late: null, a: 'running', 'b again': -10202 });
  releases.get('a')!();
  releases.get('a')!();
  await turn();
  expect(started()).toEqual(['refused', 'a', 'b']);
  queue.setLimit(3);
  await turn();
  expect(started()).toEqual(['refused', 'a', 'b', 'c', 'd']);
});

test.for([
  { stopped: true, again: 'running' },
  { stopped: false, again: -10104 },
])('a task starts again only when its stop is confirmed ($stopped)', async ({ stopped, again }) => {
  const { queue, answers, enqueue, started } = open();
  queue.setLimit(2);
  void enqueue('a');
  await turn();
  let confirm = (_isStopped: boolean) => {};
  queue.releaseAfterStop('a', new Promise(resolve => (confirm = resolve)));
  void enqueue('a', { key: 'a again' });
  void enqueue('b');
  await turn();
  expect(started()).toEqual(['a', 'b']);
  confirm(stopped);
  await turn();
  expect(answers['a again']).toBe(again);
});

test('a document that goes leaves its slots free; what waits ends with it, with the account, and at a quit', async () => {
  const { page, queue, stop, answers, enqueue } = open();
  void enqueue('a');
  void enqueue('b');
  await turn();
  page.navigated.emit('');
  await turn();
  expect(answers).toEqual({ a: 'running', b: 'canceled' });
  void enqueue('a', { key: 'a again' });
  void enqueue('c');
  await turn();
  queue.reset();
  queue.beginQuit();
  await enqueue('d');
  expect(answers).toEqual({
    a: 'running',
    b: 'canceled',
    'a again': 'running',
    c: 'canceled',
    d: 'canceled',
  });
  expect(stop.mock.calls).toEqual([['a']]);
});
