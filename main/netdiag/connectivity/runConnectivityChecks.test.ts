import { expect, test } from 'vitest';
import { makeConfig } from '../../../common/config';
import type { CheckResult, ConnectivityProgress } from '../../../common/netDiag';
import type { CheckOutcome, NetDiagCheck } from './check';
import { concludeConnectivity, runConnectivityChecks } from './runConnectivityChecks';
import { summarizeTcpProbes } from './transportChecks';

const check = (label: string, run: NetDiagCheck['run'], timeoutMs = 1000): NetDiagCheck => ({
  id: label,
  category: 'local',
  label,
  desc: '',
  timeoutMs,
  run,
});

test('a check that breaks or hangs fails, and those after it run', async () => {
  const lines: string[] = [];
  const pushed: ConnectivityProgress[] = [];
  const report = await runConnectivityChecks(
    {
      config: makeConfig(1),
      resolveProxy: async () => 'DIRECT',
      fetchViaSession: async () => 200,
      log: (level, text) => lines.push(`${level} ${text}`),
      onProgress: progress => pushed.push(progress),
    },
    [
      check('A', async () => Promise.reject(new Error('broken'))),
      check('B', () => new Promise(() => {}), 10),
      check('C', async () => ({ state: 'ok', summary: 'fine', details: ['1'] })),
    ],
  );
  expect(report.results.map(({ state, summary }) => [state, summary])).toEqual([
    ['fail', '检测异常：broken'],
    ['fail', '检测异常：检测超时（0s）'],
    ['ok', 'fine'],
  ]);
  expect(report.conclusion.text).toBe(
    '问题定位：A——检测异常：broken。建议：重新诊断一次；若仍如此，可将结果分享给客服（另有 1 项失败，可能由此连带）',
  );
  expect(pushed.map(({ index, result }) => [index, result.state])).toEqual(
    [0, 0, 1, 1, 2, 2].map((index, at) => [index, at % 2 ? report.results[index]!.state : 'running']),
  );
  expect(lines.at(1)).toBe('error [本机网络] A：检测异常：broken');
});

test('where the client itself gets through, closed direct ways are no fault', async () => {
  for (const { domains, state } of [
    { domains: 'ok', state: 'warn' },
    { domains: 'warn', state: 'fail' },
  ] as const) {
    const report = await runConnectivityChecks(
      {
        config: makeConfig(1),
        resolveProxy: async () => 'DIRECT',
        fetchViaSession: async () => 200,
        log() {},
        onProgress() {},
      },
      [
        check('transport.tcp', async () => ({ state: 'fail', summary: '' })),
        check('app.client', async () => ({ state: 'ok', summary: '' })),
        check('app.domains', async () => ({ state: domains, summary: '' })),
      ],
    );
    expect(report.results[0]!.state).toBe(state);
    expect(report.conclusion.state).toBe(state);
  }
});

test('what a check finds while the machine stands still is looked at again', async () => {
  const outcomes: CheckOutcome[] = [
    { state: 'fail', summary: 'late' },
    { state: 'ok', summary: 'fine' },
  ];
  const report = await runConnectivityChecks(
    {
      config: makeConfig(1),
      resolveProxy: async () => 'DIRECT',
      fetchViaSession: async () => 200,
      log() {},
      onProgress() {},
    },
    [
      check('names', async () => {
        Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1100);
        return outcomes.shift()!;
      }),
    ],
  );
  expect(report.results[0]).toMatchObject({ state: 'ok', summary: 'fine' });
});

test('a cable that was pulled amid the checks is the reason of what has failed since', async () => {
  let isPlugged = true;
  const report = await runConnectivityChecks(
    {
      config: makeConfig(1),
      resolveProxy: async () => 'DIRECT',
      fetchViaSession: async () => 200,
      log() {},
      onProgress() {},
    },
    [
      check('cable', async () => ({
        state: isPlugged ? 'ok' : 'fail',
        summary: 'none',
        isCause: !isPlugged,
      })),
      check('names', async () => {
        isPlugged = false;
        return { state: 'fail', summary: 'gone' };
      }),
    ],
  );
  expect(report.conclusion.text).toBe('问题定位：cable——none（另有 1 项失败，可能由此连带）');
});

const results = (...outcomes: CheckOutcome[]) =>
  outcomes.map(
    (outcome, index) =>
      ({ ...check(`${index}`, async () => outcome), elapsedMs: 0, details: [], ...outcome }) as CheckResult,
  );

test.each([
  { of: [{ state: 'ok', summary: '' }], text: '网络连通正常，未发现问题' },
  {
    of: [
      { state: 'skip', summary: '' },
      { state: 'warn', summary: '' },
      { state: 'warn', summary: '' },
    ],
    text: '网络基本可用，2 项需关注：1、2',
  },
  {
    of: [
      { state: 'warn', summary: '' },
      { state: 'fail', summary: 'gone', suggestion: 'look' },
    ],
    text: '问题定位：1——gone。建议：look',
  },
  {
    of: [
      { state: 'fail', summary: 'gone' },
      { state: 'warn', summary: 'lossy', suggestion: 'move', isCause: true },
    ],
    text: '问题定位：1——lossy。建议：move（另有 1 项失败，可能由此连带）',
  },
  {
    of: [
      { state: 'fail', summary: 'gone' },
      { state: 'warn', summary: 'lossy', isCause: true },
      { state: 'fail', summary: 'misled', isCause: true },
    ],
    text: '问题定位：2——misled（另有 1 项失败，可能由此连带）',
  },
] as { of: CheckOutcome[]; text: string }[])('the conclusion "$text"', ({ of, text }) => {
  expect(concludeConnectivity(results(...of)).text).toBe(text);
});

test('the figures of ten connections', () => {
  expect(summarizeTcpProbes(10, [100, 120, 90.4, 100, 100, 100, 100])).toMatchObject({
    received: 7,
    loss: 30,
    min: 90,
    avg: 101,
    max: 120,
    jitter: 10,
  });
  // The first packets of the last two were lost.
  expect(summarizeTcpProbes(4, [2000, 2100, 3005, 3100])).toMatchObject({ received: 4, loss: 50 });
  expect(summarizeTcpProbes(10, [])).toMatchObject({ loss: 100, avg: 0, jitter: 0 });
  expect(summarizeTcpProbes(1, [7])).toMatchObject({ loss: 0, avg: 7, jitter: 0 });
});
