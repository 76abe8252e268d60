import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeConfig } from '../../common/config';
import type { ReportRecord } from '../../common/telemetry/reportBody';
import { Reporter, type ReporterConfig } from '../../common/telemetry/reporter';
import { startTestCloud, type TestCloud } from '../testCloud';
import type { StoredReport } from './ReportTable';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const boot = {
  ...{
    schemaVersion: '2',
    clientPlatform: 'pc-mac',
    osArch: 'x64',
    appVersion: '1.0.0',
    appEnv: 'PRODUCTION',
  },
  ...{ channel: 'stable', oxwellReady: 'true', bootId: 'b', replayedFromDiskCount: '0' },
};

const control = (method: string, operation: string, body?: unknown) =>
  cloud.client().control(method, operation, body);
const reports = () => control('GET', 'reports') as Promise<StoredReport[]>;

function reporterTo(
  changes: Partial<ReporterConfig> = {},
  shape: (body: string) => string | Buffer = body => body,
) {
  const config = makeConfig(cloud.port);
  const failed: ReportRecord[][] = [];
  let requests = 0;
  const reporter = new Reporter(
    {
      id: config.telemetryTopic,
      hostUrl: { url: config.telemetryAddress },
      uid: '700001',
      onSendFail: records => failed.push(records),
      ...changes,
    },
    {
      async post(address, body) {
        requests++;
        const sent = shape(body);
        const headers: Record<string, string> = { 'sec-fetch-site': 'cross-site' };
        if (typeof sent !== 'string') headers['content-encoding'] = 'gzip';
        const answer = await cloud.client().ask(address, { method: 'POST', body: sent, headers });
        if (answer.status !== 200) throw new Error(String(answer.status));
      },
      later(work) {
        const timer = setTimeout(work, 20);
        return () => clearTimeout(timer);
      },
    },
  );
  return { reporter, failed, requests: () => requests };
}

test('what a client tells can be read again, with all that it should not have told', async () => {
  const { reporter, requests } = reporterTo();
  reporter.reportEvent({ name: 'app_boot', ...boot });
  reporter.reportEvent({ name: 'app_boot', ...boot, osArch: '/home/li', fileName: 'a' });
  reporter.reportEvent({ name: 'no_such_event', junk: 'x'.repeat(200_000) });
  reporter.reportEvent({ name: 'no_such_event', eventId: 'same' });
  await expect.poll(() => reports()).toHaveLength(4);
  expect(requests()).toBe(1);
  const zipped = reporterTo({}, body => gzipSync(body));
  zipped.reporter.reportEvent({ name: 'no_such_event', eventId: 'same' });
  await expect.poll(async () => (await reports())[0]).toMatchObject({ name: 'no_such_event', times: 2 });
  expect((await reports()).map(({ uid, faults }) => [uid, faults])).toEqual([
    ['700001', ['unknown event no_such_event']],
    ['', ['too long']],
    ['700001', ['wrong osArch', 'unknown field fileName']],
    ['700001', []],
  ]);
  expect(await control('GET', 'log')).toEqual([]);
});

test('what was told counts for who was there, and not for who comes next', async () => {
  const { reporter } = reporterTo();
  for (const [uid, eventId] of [
    ['700001', 'first'],
    ['700002', 'second'],
  ]) {
    reporter.setConfig({ uid });
    reporter.reportEvent({ name: 'no_such_event', eventId });
  }
  const told = async () => (await reports()).map(({ uid, fields }) => `${uid} ${fields.eventId}`);
  await expect.poll(told).toEqual(expect.arrayContaining(['700001 first', '700002 second']));
});

test('an error that comes again and again is told sixty times in a minute', async () => {
  const told: ReportRecord[][] = [];
  const { reporter } = reporterTo({
    onBeforeSend(records) {
      told.push(records);
      return records;
    },
  });
  for (let count = 0; count < 100; count++) reporter.error('the same');
  reporter.error('another');
  await expect.poll(() => told.flat()).toHaveLength(61);
});

test('a sender tries four times, then gives back what it could not send', async () => {
  await control('PUT', 'faults', [{ match: { path: '/collect' }, status: 500 }]);
  const { reporter, failed, requests } = reporterTo();
  reporter.reportEvent({ name: 'app_boot', ...boot });
  await expect.poll(() => failed).toEqual([[expect.objectContaining({ name: 'app_boot' })]]);
  expect(requests()).toBe(4);
  const { telemetryAddress } = makeConfig(cloud.port);
  const wrong = { method: 'POST', body: '{}' };
  const answer = await cloud.client().ask(telemetryAddress, wrong);
  expect([answer.status, answer.headers['access-control-allow-origin']]).toEqual([500, '*']);
  await control('PUT', 'faults', []);
  expect((await cloud.client().ask(telemetryAddress, wrong)).status).toBe(400);
});

test('the page with the reports answers this machine alone', async () => {
  const rows = (host: string, headers = {}) =>
    cloud.client().ask('/reports/rows', { headers: { host, ...headers } });
  expect((await rows('127.0.0.1')).status).toBe(200);
  expect((await rows('www.harbel.localhost')).status).toBe(404);
  expect((await rows('127.0.0.1', { 'sec-fetch-site': 'cross-site' })).status).toBe(403);
});
