import type { FailureReason, HostFailureCode } from '../../common/hostFailure';
import { sanitizeErrorMessage } from '../../common/telemetry/cleanText';
import type { TelemetryErrorCategory } from '../../common/telemetry/events';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../common/transferErrorCode';

type Direction = 'upload' | 'download';

/** "blocked" when the service or the file itself refuses; "failed" when the transfer broke. */
interface Verdict {
  result: 'failed' | 'blocked';
  errorCategory: TelemetryErrorCategory;
}

export interface TransferErrorClassification extends Verdict {
  errorCode: string;
  /** As it may leave the machine. */
  errorMessage: string;
}

interface TransferError {
  direction: Direction;
  errorCode?: number | string;
  errorReason?: string;
  errorMessage?: string;
  failure?: FailureReason;
  stage?: string;
  /** Of the file: it goes out of the message, wherever it stands. */
  fileName?: string;
}

const failed = (errorCategory: TelemetryErrorCategory): Verdict => ({ result: 'failed', errorCategory });
const blocked = (errorCategory: TelemetryErrorCategory): Verdict => ({ result: 'blocked', errorCategory });

const local: Partial<Record<number, Verdict>> = {
  [TransferErrorCode.VERIFY_SHA_MISMATCH]: failed('verify_failed'),
  [TransferErrorCode.VERIFY_SIZE_MISMATCH]: failed('verify_failed'),
  [TransferErrorCode.VERIFY_TARGET_CHANGED]: failed('verify_failed'),
  [TransferErrorCode.VERIFY_NO_FILE]: failed('verify_failed'),
  [TransferErrorCode.TARGET_UNMOUNTED]: failed('local_io'),
  [TransferErrorCode.TARGET_OCCUPIED]: failed('local_io'),
  [TransferErrorCode.TARGET_INVALID]: failed('local_io'),
  [TransferErrorCode.TARGET_UNAVAILABLE]: failed('local_io'),
  [TransferErrorCode.LOCAL_DISK_FULL]: failed('disk_space'),
  [TransferErrorCode.LOCAL_IO_DENIED]: failed('local_io'),
  [TransferErrorCode.ENGINE_CREATE_FAILED]: failed('engine'),
  [TransferErrorCode.ENGINE_START_FAILED]: failed('engine'),
  [TransferErrorCode.ENGINE_RECREATE_LIMIT]: failed('engine'),
  [TransferErrorCode.ENGINE_IO_FAILED]: failed('engine'),
  [TransferErrorCode.WATCHDOG_IDLE]: failed('watchdog'),
  [TransferErrorCode.WATCHDOG_SHA_IDLE]: failed('watchdog'),
  [TransferErrorCode.WATCHDOG_START_TIMEOUT]: failed('watchdog'),
  [TransferErrorCode.EMPTY_FILE_WRITE_FAILED]: failed('local_io'),
  [TransferErrorCode.ONLINE_DOC_UNSUPPORTED]: blocked('file_limit'),
  [TransferErrorCode.SOURCE_MISSING]: failed('source_changed'),
  [TransferErrorCode.SOURCE_READ_FAILED]: failed('source_changed'),
  [TransferErrorCode.DIR_CREATE_FAILED]: failed('server_busy'),
};

/** Return codes of the service; "a..b" are all between. */
const ofService = new Map<number, Verdict>();
const say = (verdict: Verdict, codes: string) => {
  for (const part of codes.split(' ')) {
    const [first, last = first] = part.split('..').map(Number) as [number, number?];
    for (let code = first; code <= last; code++) ofService.set(code, verdict);
  }
};
say(blocked('capacity'), '1053 1028 1083 1130');
say(blocked('file_limit'), '1029 1126 1131 1080 1088 1110 10003..10006 190064');
say(blocked('traffic_quota'), '1127');
say(blocked('policy_blocked'), '1073..1075 1125 3001 3002 190040 190049 190052 190067 190069 190090 190110');
say(blocked('missing_or_denied'), '1019 1117 1119 1120 -44462 1027 1116 190056..190058 206213 206214');
say(
  failed('auth'),
  '108388 1118 1137 10002 190011 190050 190051 190061 190062 190065 199010 199034 199042 203001..203003 206203 206205 206206 206209',
);
say(failed('rate_limit'), '1905 190054');
say(failed('network'), '10008 10302 10303 10503 190036 190045 190071 203010');
say(
  failed('server_busy'),
  '1000 1013 1059 1141 1142 1144 1145 1147..1149 1151 1154..1167 -44606 -44604 -44602 -20008 -8105 10001 10007 10009 190013 190041..190044 190046 190047 190055 190059 190060 190072..190074 190080..190082 190084 190085 190300..190309 199004 199050..199052 201002 206210 206211',
);
say(failed('source_changed'), '-89004');

/** What the engine of uploads means by some of these codes while it sends. */
const ofUploadEngine: Partial<Record<number, Verdict>> = {
  10002: failed('watchdog'),
  10005: failed('server_busy'),
  10006: failed('local_io'),
};

const ofWindows = /^0X800700(E1|20|21|1F|15)$|^0X80070570$/;
const ofNetwork = /^(ETIMEDOUT|ECONNRESET|ECONNREFUSED|ENOTFOUND|EAI_AGAIN|EPIPE|ENOTCONN|0X80070079)$/;

/** A name that the operating system or the database gives an error. */
export function classifyOsErrorCode(name: string, direction: Direction): Verdict | undefined {
  const code = name.trim().toUpperCase();
  const mapped = mapOsErrorToTransferCode(code, direction);
  if (mapped !== undefined) return local[mapped];
  if (ofWindows.test(code)) return failed('local_io');
  return ofNetwork.test(code) ? failed('network') : undefined;
}

/** Where no number says it. */
const ofFailure: Partial<Record<HostFailureCode, Verdict>> = {
  'network/failed': failed('network'),
  'network/offline': failed('network'),
  'download/file-gone': failed('source_changed'),
  'source/missing': failed('source_changed'),
  'scan/gone': failed('source_changed'),
  'scan/long-path': blocked('file_limit'),
  'hash/unreadable': failed('local_io'),
  'disk/refused': failed('local_io'),
  'upload/replaces-nothing': failed('source_changed'),
  'cloud-folder/no-target': failed('server_busy'),
};

/** For failures without a code of their own: the first pattern that fits the message counts. */
const messages: [RegExp, Verdict][] = [
  [/保险箱.*验证|safebox.*verify/is, blocked('safebox_locked')],
  [/限流|rate.?limit|\b429\b/i, failed('rate_limit')],
  [/重启|restart|rehydrate/i, failed('app_restart')],
  [/ENOSPC|磁盘空间不足|no space/i, failed('disk_space')],
  [/FAT32|4GB|path too long|路径过长|文件名过长|保留名称|reserved name/i, blocked('file_limit')],
  [/文件不存在|file does not exist|找不到文件|已被移动|重命名或删除/i, failed('source_changed')],
  [
    /\b(EACCES|EPERM|ENOTDIR|EBUSY|EROFS|EIO)\b|0x800700(E1|20|21|1F|15)|0x80070570|sharing violation|virus|defender|device not ready|未挂载|已被占用|无法写入|无权访问|只读|创建临时目录失败|打开文件失败|文件备份失败|文件读取失败|读取本地文件失败/i,
    failed('local_io'),
  ],
  [/无法创建目标文件夹|无法创建上传目录/, failed('server_busy')],
  [
    /network|timeout|offline|socket|tls|dns|proxy|0x80070079|\bSMB\b|ENOTCONN|断网|网络|fetch failed|连接重置/i,
    failed('network'),
  ],
];

const isOfEngine = (code: number) =>
  (code >= 30_000 && code <= 30_999) || (code >= 600_000 && code <= 609_999);

function parseIntegerCode(code: number | string | undefined): number | undefined {
  if (typeof code === 'string') return /^\s*-?\d+\s*$/.test(code) ? Number(code) : undefined;
  return Number.isFinite(code) ? code : undefined;
}

/** Why a transfer has failed, in one of a few words. */
export function classifyTransferError(error: TransferError): TransferErrorClassification {
  const { errorCode, errorMessage, fileName } = error;
  const code = parseIntegerCode(errorCode);
  return {
    ...verdictOf(error, code),
    errorCode: code !== undefined ? String(code) : String(errorCode ?? '').trim() || '0',
    errorMessage: sanitizeErrorMessage(errorMessage, fileName ? [fileName] : []),
  };
}

function verdictOf(error: TransferError, code: number | undefined): Verdict {
  const { direction, errorCode, errorReason, errorMessage = '', failure, stage } = error;
  const hasLostSource =
    errorReason === 'upload_source_missing' ||
    errorReason === 'native_edit_target_changed' ||
    errorMessage.includes('本地文件已不存在');
  if (direction === 'upload' && hasLostSource) return failed('source_changed');
  const isSending = direction === 'upload' && stage === 'transfer';
  return (
    (code !== undefined && ((isSending && ofUploadEngine[code]) || (local[code] ?? ofService.get(code)))) ||
    (typeof errorCode === 'string' && classifyOsErrorCode(errorCode, direction)) ||
    (failure ? ofFailure[failure.code] : messages.find(([pattern]) => pattern.test(errorMessage))?.[1]) ||
    (stage === 'verify' && failed('verify_failed')) ||
    (code !== undefined && isOfEngine(code) && failed('engine')) ||
    failed('unknown')
  );
}

/** The code that an error carries, in the numbers of transfers. */
export function extractErrorCode(error: unknown, direction: Direction): number | undefined {
  if (typeof error !== 'object' || error === null) return undefined;
  const { errorCode, ret, code } = error as Record<string, unknown>;
  if (Number.isFinite(errorCode)) return errorCode as number;
  if (Number.isFinite(ret)) return ret as number;
  return mapOsErrorToTransferCode(code, direction);
}
