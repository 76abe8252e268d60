const own = ['from', 'session', 'view', 'action', 'processType', 'type', 'level', 'plugin'];
const marks = ['oxwellv2_goto', 'timestamp', 'msg', 'errorMsg'];
const session = ['session_type', 'is_active', 'session_from', 'link_session_id', 'link_span_id'];
const timing = [
  ...['preHandleTime', 'duration', 'domainLookup', 'connectTime', 'tlsTime', 'tcpAndRequestGap'],
  ...['requestTime', 'responseTime', 'nextHopProtocol'],
];
const file = ['url', 'status', 'method', 'assetType', 'isHttps', 'transferSize'];
const request = [
  ...['url', 'status', 'method', 'ret', 'isErr', 'param', 'data', 'trace', 'span', 'requestType', 'isSSE'],
  ...[
    'dataDuration',
    'dataChunkCount',
    'firstChunkTime',
    'totalDuration',
    'totalDataSize',
    'fluency',
    'isStuck',
  ],
];
const loading = [
  ...['dnsLookup', 'tcp', 'ssl', 'ttfb', 'contentDownload', 'domParse', 'resourceDownload'],
  'firstScreenTiming',
];

/** What pages notice about themselves, by the name under which it is listed, with its fields. */
const records: Record<string, readonly string[]> = {
  pv: [],
  dau: [],
  spa: [],
  'session/session': session,
  'session/view': session,
  'session/action': [...session, 'duration'],
  error: [],
  api: [...timing, ...request, 'isHttps', 'transferSize'],
  assetSpeed: [...timing, ...file, 'requestType'],
  pagePerformance: loading,
  webVitals: ['FCP', 'LCP', 'CLS', 'INP'],
  sdk_error: ['errorToken', 'oxwellSDKVersion', 'errorConfig'],
  sampleConfig: ['sampleConfig', 'endType', 'remoteSample'],
};

export const pageRecords = Object.keys(records).filter(name => !['sdk_error', 'sampleConfig'].includes(name));

/** A record of the pages has no name of its own. */
export function pageRecordName({ plugin, session_type, level, msg }: Record<string, unknown>): string {
  if (plugin === 'session') return `session/${session_type}`;
  return String(plugin === undefined ? msg : plugin === 'custom' ? level : plugin);
}

/** What is wrong with a record of a page. */
export function pageFaults(name: string, fields: Record<string, unknown>): string[] {
  if (!Object.hasOwn(records, name)) return [`unknown record ${name}`];
  const known = [...own, ...marks, ...records[name]!];
  return Object.keys(fields)
    .filter(field => !known.includes(field))
    .map(field => `unknown field ${field}`);
}
