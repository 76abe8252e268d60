import { beforeEach, expect, test, vi } from 'vitest';
import type { TelemetryFieldsOf } from '../../common/telemetry/events';
import type { ReportRecord } from '../../common/telemetry/reportBody';
import { Sending, type SendingNeeds } from './monitoring-kit/core/Sending';
import { TelemetryClient } from './TelemetryClient';

const stored = new Map<string, string>();
const storage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
};
beforeEach(() => stored.clear());

const identity = {
  clientPlatform: 'pc-mac',
  osArch: 'x64',
  appVersion: '1',
  appEnv: 'PRODUCTION',
  channel: 'stable',
} as const;

function startClient(isHeard = true) {
  const sent: Record<string, unknown>[] = [];
  const lastTries: (() => void)[] = [];
  const client = new TelemetryClient({ storage, isOnline: () => true });
  const start = () =>
    client.start(identity, ({ onSendFail, onSended }) => ({
      sendNow: false,
      setConfig() {},
      reportEvent(event) {
        const record = { timestamp: 1, ...event } as ReportRecord;
        if (!isHeard) lastTries.push(() => onSendFail?.([record], new Error('gone')));
        else {
          sent.push(event);
          onSended?.([record], { isErr: false, result: '' });
        }
      },
    }));
  return { client, start, lastTries, sent, names: () => sent.map(({ name }) => name) };
}

/** What is told in one turn is stored at its end. */
const endOfTurn = () => Promise.resolve();

const failure = (eventId: string, more = {}) =>
  ({ eventId, result: 'failed', errorCategory: 'network', ...more }) as TelemetryFieldsOf<'download_result'>;

test('what is told before the start waits, the last hundred events of it', () => {
  const { client, start, sent } = startClient();
  for (let count = 0; count < 101; count++) client.emit('download_result', failure(`e${count}`));
  start();
  expect([sent.length, sent[0]?.eventId, sent.at(-1)?.name]).toEqual([101, 'e1', 'app_boot']);
  expect(client.health()).toMatchObject({ dropped: 1, emitted: 101 });
});

test.each([
  { when: 'the collector was away', lose: (tries: (() => void)[]) => tries.forEach(fail => void fail()) },
  { when: 'the page went before the collector had answered', lose: () => {} },
])('a failure is told after the next start, to its own account alone, when $when', async ({ lose }) => {
  const before = startClient(false);
  before.start();
  before.client.setUid('700001');
  const taskId = 'in-a-deep-folder-'.repeat(20);
  const more = { taskId, errorMessage: '/home/li', fileName: 'a.pdf' };
  before.client.emit('download_result', failure('lost', more));
  before.client.emit('download_result', failure('fine', { result: 'success' }));
  before.client.setUid('');
  lose(before.lastTries);
  await endOfTurn();
  expect([...stored.values()].join()).not.toMatch(/home|a\.pdf|fine/);

  const other = startClient();
  other.start();
  other.client.setUid('700002');
  expect(other.names()).toEqual(['app_boot']);
  expect(other.client.health()).toMatchObject({ offlineQueueDepth: 1 });
  await endOfTurn();

  const after = startClient();
  after.client.emit('download_result', failure('early'));
  after.start();
  after.client.setUid('700001');
  after.client.setUid('700001');
  expect(after.sent.slice(2)).toEqual([
    expect.objectContaining({ eventId: 'lost', taskId, replayedFromDisk: 'true' }),
  ]);
  await endOfTurn();
  expect(stored.size).toBe(0);
});

const settled = (count: number) =>
  Array.from(
    { length: count },
    (_, at) => ({ eventId: `settled${at}` }) as TelemetryFieldsOf<'upload_task_settled'>,
  );

test('what is told of thousands of uploads in one turn is stored once', async () => {
  const { client, start } = startClient(false);
  start();
  const storing = vi.spyOn(storage, 'setItem');
  for (const fields of settled(2000)) client.emit('upload_task_settled', fields);
  await endOfTurn();
  expect(storing).toHaveBeenCalledOnce();
});

test('what is told of thousands of uploads one after the other is stored when there is a moment for it', async () => {
  const { client, start } = startClient(false);
  start();
  const storing = vi.spyOn(storage, 'setItem').mockClear();
  for (const fields of settled(2000)) {
    client.emit('upload_task_settled', fields);
    await Promise.resolve();
  }
  await expect.poll(() => storing.mock.lastCall?.[1]).toContain('settled1999');
  expect(storing.mock.calls.length).toBeLessThan(4);
});

test('a failure that waits outlasts what is on its way', () => {
  const { client, start, lastTries } = startClient(false);
  start();
  client.emit('download_result', failure('waits'));
  for (const fail of lastTries) fail();
  for (const fields of settled(100)) client.emit('upload_task_settled', fields);
  expect(client.health()).toMatchObject({ offlineQueueDepth: 1, dropped: 0 });
});

test("what the collector's rates leave out is not told after the next start either", async () => {
  const { client } = startClient();
  client.start(identity, hooks => {
    const sending = new Sending({
      config: () => ({ ...hooks, sample: 0, plugin: { custom: true } }),
      gates: () => [],
      profile: { unsampled: [] as readonly string[] },
      guard: (work: () => unknown) => work(),
    } as unknown as SendingNeeds);
    sending.isLeaving = true;
    return {
      sendNow: true,
      setConfig() {},
      reportEvent: event =>
        sending.add([{ record: { timestamp: 1, plugin: 'custom', ...event } as ReportRecord, owner: {} }]),
    };
  });
  client.emit('download_result', failure('unwanted'));
  await endOfTurn();
  expect(stored.size).toBe(0);
});

test('a sender that has given up is replaced by the next replay, without another boot', () => {
  const made: string[] = [];
  let destroy = () => {};
  const client = new TelemetryClient({ storage, isOnline: () => true });
  client.start(identity, ({ onDestroyed }) => {
    destroy = () => onDestroyed?.();
    return {
      sendNow: false,
      setConfig() {},
      reportEvent: ({ name, eventId = name }) => void made.push(eventId),
    };
  });
  client.emit('download_result', failure('under-way'));
  destroy();
  client.emit('download_result', failure('waits'));
  expect(made).toEqual(['app_boot', 'under-way']);
  client.replay();
  expect(made).toEqual(['app_boot', 'under-way', 'waits', 'under-way']);
});
