/** What the client tells about itself. Pages send by these tables, and a collector checks by them. */

export const errorCategories = [
  'none',
  'capacity',
  'file_limit',
  'traffic_quota',
  'policy_blocked',
  'missing_or_denied',
  'safebox_locked',
  'auth',
  'server_busy',
  'rate_limit',
  'network',
  'source_changed',
  'disk_space',
  'local_io',
  'verify_failed',
  'watchdog',
  'engine',
  'app_restart',
  'user_cancel',
  'unknown',
] as const;
export type TelemetryErrorCategory = (typeof errorCategories)[number];

export const scenes = [
  'normal',
  'folder',
  'album_photo',
  'safebox',
  'native_edit',
  'disk',
  'share_dir',
  'share_link',
  'native_open',
  'auto_backup',
] as const;
export type TelemetryScene = (typeof scenes)[number];

export const transferModes = ['instant', 'normal', 'resume', 'empty_file', 'unknown'] as const;
export type TelemetryTransferMode = (typeof transferModes)[number];

export const batchModes = ['full', 'bulk', 'aggregate'] as const;
export type TelemetryBatchMode = (typeof batchModes)[number];

export const fileExtensions = [
  ...['pdf', 'doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'txt', 'md', 'jpg', 'jpeg', 'png', 'heic', 'gif'],
  ...['webp', 'mp4', 'mov', 'mkv', 'mp3', 'flac', 'zip', 'rar', '7z', 'dmg', 'exe', 'apk'],
] as const;

const flag = ['true', 'false'] as const;
const flagOrUnknown = ['true', 'false', 'unknown'] as const;
const count = /^\d{1,16}$/;
/** Of any length: a download's id names all folders above it. */
const id = /^[\w#:.-]+$/;
const word = /^[\w.-]{1,48}$/;
const code = /^[\w.-]{1,64}$/;
const host = /^[a-z\d.-]{1,128}$/;
/** What a cleaned text may still hold: no path, address or query. */
const cleanText = /^[^/\\?=]{1,64}$/;
const tops = /^[\w.-]+:\d+(,[\w.-]+:\d+){0,2}$/;

/** Every field, with its possible values or their form. All values are texts. */
export const telemetryFields = {
  schemaVersion: ['2'],
  clientPlatform: ['pc-win', 'pc-mac'],
  osArch: word,
  appVersion: word,
  buildId: word,
  appEnv: ['PRODUCTION'],
  channel: ['stable'],
  sdkVersion: ['0.1.11'],
  vipTier: ['svip', 'vip', 'non_vip', 'unknown'],
  netOnline: ['online', 'offline'],
  proxyEnabled: flagOrUnknown,
  speedLimited: flagOrUnknown,
  parallelTasks: /^(auto|unknown|\d{1,4})$/,
  eventId: id,
  result: ['started', 'success', 'failed', 'blocked', 'cancelled', 'abandoned', 'unknown'],
  batchMode: batchModes,
  mode: batchModes,
  direction: ['upload', 'download'],
  scene: scenes,
  transferMode: transferModes,
  fileKind: ['folder', 'document', 'sheet', 'photo', 'video', 'music', 'notes', 'other'],
  fileExt: [...fileExtensions, 'none', 'other'],
  sizeBucket: ['unknown', '0', '<1m', '1m-10m', '10m-100m', '100m-1g', '>=1g'],
  sizeBytes: count,
  transferredBytes: count,
  queueWaitMs: count,
  prepareMs: count,
  ttfbMs: count,
  transferMs: count,
  durationMs: count,
  channelCount: count,
  avgSpeedBps: count,
  stage: word,
  triggerType: ['initial', 'manual_retry', 'resume_pause', 'restart_rehydrate'],
  attemptBucket: ['1', '2', '3-5', '6+'],
  hadFailure: flag,
  errorCategory: errorCategories,
  errorCode: code,
  errorMessage: cleanText,
  journeyId: id,
  attemptId: id,
  taskId: id,
  batchId: id,
  xTraceId: id,
  osErrno: word,
  downloadHost: host,
  uploadHost: host,
  downloadIp: /^[\da-f.:]{2,45}$/,
  httpStatus: count,
  engineCode: /^-?\d{1,16}$/,
  hadSystemSuspend: ['true'],
  slowCancel: flag,
  cancelReason: ['cancel', 'cancel_upload', 'cascade_parent', 'remove'],
  cleanExit: flag,
  recovered: flag,
  interruptedByRestart: flag,
  attemptCount: count,
  batchSize: count,
  startedCount: count,
  effectiveAttemptCount: count,
  successCount: count,
  failedCount: count,
  blockedCount: count,
  cancelledCount: count,
  bytesTotal: count,
  durationP50Ms: count,
  failedTopCategories: tops,
  failedTopCodes: tops,
  interruptedCount: count,
  uploadCount: count,
  downloadCount: count,
  bootId: id,
  replayedFromDiskCount: count,
  oxwellReady: flag,
  replayedFromDisk: ['true'],
  isProbe: ['true'],
  emitted: count,
  dropped: count,
  sendFail: count,
  overflowBatches: count,
  unknownCategory: count,
  invalidEnum: count,
  sessionMinutes: count,
  ledgerSize: count,
  settledBacklog: count,
  offlineQueueDepth: count,
  offlineReplayed: count,
  offlineExpired: count,
  offlineSkippedScope: count,
  offlineQueueActive: flag,
  offlineHasExpired: flag,
  offlineHasSkipped: flag,
} as const satisfies Record<string, readonly string[] | RegExp>;

export type TelemetryField = keyof typeof telemetryFields;

const client = [
  'schemaVersion',
  'clientPlatform',
  'osArch',
  'appVersion',
  'buildId',
  'appEnv',
  'channel',
  'sdkVersion',
] as const;
const commonOfBoth = [...client, 'vipTier', 'netOnline', 'proxyEnabled'] as const;
const common = [...commonOfBoth, 'speedLimited', 'parallelTasks'] as const;
const file = ['scene', 'fileKind', 'fileExt', 'sizeBucket'] as const;
const failure = ['errorCategory', 'errorCode', 'errorMessage?'] as const;
const attempt = ['transferMode', 'triggerType', 'attemptBucket'] as const;
const ids = ['journeyId', 'attemptId', 'taskId'] as const;

const started = [
  ...common,
  ...file,
  ...attempt,
  ...ids,
  'eventId',
  'result',
  'batchMode',
  'batchId',
  'sizeBytes?',
] as const;
/** An attempt that has ended, one that was cancelled, or an edit that could not start on its way back. */
const ended = [
  ...common,
  ...file,
  ...attempt,
  ...failure,
  'eventId',
  'result',
  'stage',
  'hadFailure',
  'batchMode?',
  'journeyId?',
  'attemptId?',
  'taskId?',
  'batchId?',
  'slowCancel?',
  'cancelReason?',
  'xTraceId?',
  'downloadHost?',
  'uploadHost?',
  'downloadIp?',
  'httpStatus?',
  'engineCode?',
  'osErrno?',
  'hadSystemSuspend?',
  'sizeBytes?',
  'transferredBytes?',
  'queueWaitMs?',
  'prepareMs?',
  'ttfbMs?',
  'transferMs?',
  'durationMs?',
  'channelCount?',
  'avgSpeedBps?',
] as const;
const interrupted = [
  ...common,
  ...file,
  ...attempt,
  ...failure,
  ...ids,
  'eventId',
  'result',
  'stage',
  'hadFailure',
  'cleanExit?',
  'sizeBytes?',
  'transferredBytes?',
] as const;
const settled = [
  ...common,
  ...file,
  'eventId',
  'journeyId',
  'result',
  'recovered',
  'hadFailure',
  'interruptedByRestart',
  'attemptCount',
  'attemptBucket',
  'errorCategory',
  'errorCode',
  'batchId?',
  'sizeBytes?',
  'durationMs?',
] as const;

/** The fields of every event; those with a question mark may be missing. */
export const telemetryEvents = {
  upload_started: started,
  download_started: started,
  upload_result: ended,
  download_result: ended,
  upload_interrupted: interrupted,
  download_interrupted: interrupted,
  upload_task_settled: settled,
  download_task_settled: settled,
  transfer_interrupted_summary: [
    ...commonOfBoth,
    'eventId',
    'result',
    'errorCategory',
    'errorCode',
    'stage',
    'triggerType',
    'interruptedCount',
    'uploadCount',
    'downloadCount',
    'cleanExit?',
  ],
  batch_settled: [
    ...common,
    'eventId',
    'direction',
    'batchId',
    'mode',
    'scene',
    'batchSize',
    'startedCount',
    'effectiveAttemptCount',
    'successCount',
    'failedCount',
    'blockedCount',
    'cancelledCount',
    'hadFailure',
    'bytesTotal',
    'durationP50Ms?',
    'failedTopCategories?',
    'failedTopCodes?',
  ],
  native_open_result: [
    ...common,
    ...file,
    ...attempt,
    ...failure,
    'eventId',
    'direction',
    'result',
    'stage',
    'hadFailure',
  ],
  transfer_intent_failed: [
    ...common,
    ...failure,
    'eventId',
    'direction',
    'scene',
    'stage',
    'result',
    'hadFailure',
  ],
  monitor_health: [
    ...client,
    'eventId',
    'emitted',
    'dropped',
    'sendFail',
    'overflowBatches',
    'unknownCategory',
    'invalidEnum',
    'oxwellReady',
    'sessionMinutes',
    'ledgerSize',
    'settledBacklog',
    'offlineQueueDepth',
    'offlineReplayed',
    'offlineExpired',
    'offlineSkippedScope',
    'offlineQueueActive',
    'offlineHasExpired',
    'offlineHasSkipped',
  ],
  app_boot: [
    'schemaVersion',
    'clientPlatform',
    'osArch',
    'appVersion',
    'appEnv',
    'channel',
    'oxwellReady',
    'bootId',
    'replayedFromDiskCount',
  ],
  probe_transfer: ['schemaVersion', 'clientPlatform', 'appVersion', 'appEnv', 'channel', 'isProbe'],
} as const satisfies Record<string, readonly (TelemetryField | `${TelemetryField}?`)[]>;

export type TelemetryEventName = keyof typeof telemetryEvents;

type ValueOf<Field extends TelemetryField> = (typeof telemetryFields)[Field] extends readonly (infer Value)[]
  ? Value
  : string;
type Listed<Name extends TelemetryEventName> = (typeof telemetryEvents)[Name][number];

export type TelemetryFieldsOf<Name extends TelemetryEventName> = {
  [Field in Extract<Listed<Name>, TelemetryField>]: ValueOf<Field>;
} & {
  [Field in Listed<Name> as Field extends `${infer Bare}?`
    ? Bare
    : never]?: Field extends `${infer Bare extends TelemetryField}?` ? ValueOf<Bare> | undefined : never;
};

export const isTelemetryEvent = (name: string): name is TelemetryEventName =>
  Object.hasOwn(telemetryEvents, name);

/** Whether any event may have the field with this value. */
export const isTelemetryValue = (field: string, value: unknown): boolean =>
  Object.hasOwn(telemetryFields, field) && mayBe(telemetryFields[field as TelemetryField], value);

/** What is wrong with an event, by the tables above. */
export function telemetryFaults(name: string, fields: Record<string, unknown>): string[] {
  if (!isTelemetryEvent(name)) return [`unknown event ${name}`];
  const listed: readonly string[] = telemetryEvents[name];
  const missing = listed.filter(field => !field.endsWith('?') && !(field in fields));
  const isKnown = (field: string) =>
    listed.includes(field) || listed.includes(`${field}?`) || field === 'replayedFromDisk';
  return [
    ...missing.map(field => `no ${field}`),
    ...Object.entries(fields).flatMap(([field, value]) => {
      if (!isKnown(field)) return name === 'probe_transfer' ? [] : [`unknown field ${field}`];
      return isTelemetryValue(field, value) ? [] : [`wrong ${field}`];
    }),
  ];
}

const mayBe = (allowed: readonly string[] | RegExp, value: unknown): boolean =>
  typeof value === 'string' && (allowed instanceof RegExp ? allowed.test(value) : allowed.includes(value));
