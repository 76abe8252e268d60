import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, json, type Route, refuse } from '../route';
import type { Report, ReportSource } from './ReportTable';
import { readBeacon, readReports } from './readReports';

const longestBody = 4 * 1024 * 1024;

/** Whatever clients tell about themselves. Each collector has a host of its own, which gets no cookies. */
export function collectorRoutes({ config, reports, control, store }: Cloud): Route[] {
  const telemetry = new URL(config.telemetryAddress);
  const crashes = new URL(config.crashReportAddress);
  const { beaconHost } = config;

  const add = (
    request: CloudRequest,
    source: ReportSource,
    body: Buffer | string,
    found: Report[],
    bytes = Buffer.byteLength(body),
  ) => {
    const address = `${request.path}?${request.query}`;
    const withCookie = request.headers.cookie === undefined ? [] : ['came with a cookie'];
    const told = found.map(report => ({ ...report, faults: [...report.faults, ...withCookie] }));
    const at = store.clock.now();
    const { headers } = request;
    const via = headers['sec-fetch-mode'] === 'no-cors' ? 'beacon' : 'xhr';
    const gzip = headers['content-encoding'] === 'gzip';
    reports.add({ at, source, address, body: String(body), via, gzip, bytes }, told);
  };

  const collect = async (
    request: CloudRequest,
    isKnown: (head: Record<string, unknown>) => boolean,
    sourceOf: (ext: Record<string, unknown>) => ReportSource,
  ): Promise<Answer> => {
    const sent = await request.bytes(longestBody);
    const body = sent && (await unzipped(request, sent));
    const found = body && readReports(String(body), isKnown, sourceOf);
    if (!found) return refuse(400, 'This is no report.');
    add(request, found[0]?.source ?? sourceOf({}), body, found, sent.length);
    return json({ code: 0 });
  };

  /** Which users are watched more closely, and how much of what is reported. */
  const settings = (unit: number) => () => {
    const time = Math.floor(store.clock.now() / unit);
    const { whiteList, sampleMap } = control.collectors;
    return json({
      code: 0,
      is_in_white_list: whiteList,
      sample_map: sampleMap,
      server_time: time,
      start_server_time: time,
    });
  };

  const routes: Omit<Route, 'isOpen'>[] = [
    {
      host: telemetry.hostname,
      method: 'POST',
      path: telemetry.pathname,
      run: request =>
        collect(
          request,
          ({ topic }) => topic === config.telemetryTopic || topic === config.monitoringTopic,
          () => 'telemetry',
        ),
    },
    { host: telemetry.hostname, method: 'GET', path: '/oxwellcontrol/whitelist', run: settings(1) },
    {
      host: crashes.hostname,
      method: 'POST',
      path: crashes.pathname,
      run: request =>
        collect(
          request,
          ({ productId }) => productId === config.crashReportProduct,
          ({ process }) => (process === 'renderer' ? 'page' : 'host'),
        ),
    },
    { host: crashes.hostname, method: 'GET', path: '/rum/config', run: settings(1000) },
    {
      host: beaconHost,
      method: 'POST',
      path: '/kv',
      run(request) {
        add(request, 'usage', '', [readBeacon(request.query)]);
        return { body: '' };
      },
    },
    ...[telemetry.hostname, crashes.hostname, beaconHost].map(host => ({
      host,
      method: 'OPTIONS' as const,
      path: '/*',
      run: () => ({
        status: 204,
        headers: {
          'access-control-allow-headers': 'content-encoding, content-type, x-topic-key',
          'access-control-max-age': '7200',
        },
      }),
    })),
  ];
  return routes.map(route => ({ ...route, isOpen: true }));
}

/** Nothing when it is too long, or can't be read. */
async function unzipped(request: CloudRequest, body: Buffer): Promise<Buffer | undefined> {
  if (request.headers['content-encoding'] !== 'gzip') return body;
  return promisify(gunzip)(body, { maxOutputLength: longestBody }).catch(() => undefined);
}
