/**
 * What the host and the window of the network diagnosis tell each other. Times are milliseconds since the epoch, sizes
 * bytes, rates whole bytes per second. All texts are Chinese in both languages, since they end in reports for support.
 */

export type AccountTier = 'none' | 'vip' | 'svip';

export const tierNames: Readonly<Record<AccountTier, string>> = {
  none: '非会员',
  vip: '会员',
  svip: '超级会员',
};

export type NetDiagKind = 'connectivity' | 'upload' | 'download';

/** What is under way, whatever window has begun it. */
export interface NetDiagRun {
  kind: NetDiagKind;
  /** Of an upload test. */
  includeFolder: boolean;
}

export interface DiagConclusion {
  state: 'ok' | 'warn' | 'fail';
  text: string;
}

/** Of the items that a speed test has made, here and in the cloud. */
export interface CleanupResult {
  /** All of them are gone. */
  ok: boolean;
  message: string;
}

/** A line of a run's log. Those of a share have the scope "connectivity". */
export interface NetDiagLogEvent {
  ts: number;
  level: 'info' | 'warn' | 'error';
  text: string;
  scope: NetDiagKind;
}

export interface NetDiagHistoryEntry {
  id: string;
  kind: NetDiagKind;
  startedAt: number;
  finishedAt: number;
  summary: string;
}

// Connectivity

export type CheckCategory = 'local' | 'proxy' | 'dns' | 'transport' | 'application' | 'route';

export const categoryNames: Readonly<Record<CheckCategory, string>> = {
  local: '本机网络',
  proxy: '代理',
  dns: '域名解析',
  transport: '传输与安全',
  application: '应用服务',
  route: '路由',
};

export interface NetDiagCheckInfo {
  id: string;
  category: CheckCategory;
  label: string;
  /** What the check looks at. */
  desc: string;
}

export interface NetDiagPlan {
  /** The origin that the checks ask: scheme and host, no path. */
  target: string;
  /** In the order in which they run. */
  checks: NetDiagCheckInfo[];
}

/** Only the page knows "pending": no result has come yet. */
export type CheckState = 'pending' | 'running' | 'ok' | 'warn' | 'fail' | 'skip';

export interface CheckResult extends NetDiagCheckInfo {
  state: CheckState;
  summary: string;
  details: string[];
  suggestion?: string;
  /** What it has found makes other checks fail. */
  isCause?: boolean;
  elapsedMs: number;
}

export interface ConnectivityReport {
  target: string;
  results: CheckResult[];
  conclusion: DiagConclusion;
  startedAt: number;
  finishedAt: number;
}

/** Comes twice for each check: as it begins and as it ends. */
export interface ConnectivityProgress {
  index: number;
  total: number;
  result: CheckResult;
}

// Both speed tests

export interface RateStats {
  avgBps: number;
  /** Without the first second, in which a connection gathers speed. */
  steadyBps: number;
  /** Of the best second, or of the best few on a slow line. */
  peakBps: number;
  /** The rate of each half second. */
  samples: number[];
}

export type CaseGroup = 'harbel' | 'third-party';

// Download speed

export type DownloadCaseId = 'hb-single' | 'hb-current' | 'tp-cn-single' | 'tp-intl-single';

export interface DownloadTestCase {
  id: DownloadCaseId;
  group: CaseGroup;
  source: string;
  label: string;
  /** How many connections; null: as many as the account gets. */
  concurrency: number | null;
  desc: string;
}

export const downloadTestCases: readonly Readonly<DownloadTestCase>[] = [
  {
    id: 'hb-single',
    group: 'harbel',
    source: 'Harbel下载服务',
    label: '单连接',
    concurrency: 1,
    desc: '单个连接下载云端文件，与第三方单连接同口径对比节点链路',
  },
  {
    id: 'hb-current',
    group: 'harbel',
    source: 'Harbel下载服务',
    label: '当前账号下载策略',
    concurrency: null,
    desc: '按客户端下载引擎的并发策略——即实际下载速度',
  },
  {
    id: 'tp-cn-single',
    group: 'third-party',
    source: '国内 CDN',
    label: '单连接',
    concurrency: 1,
    desc: '公共镜像站（阿里云 CDN）的安装包镜像，不限速；不可用时自动切换',
  },
  {
    id: 'tp-intl-single',
    group: 'third-party',
    source: 'Cloudflare（国际 CDN）',
    label: '单连接',
    concurrency: 1,
    desc: '海外 CDN，反映国际出口质量',
  },
];

export interface DownloadCaseResult extends DownloadTestCase, RateStats {
  state: 'running' | 'ok' | 'fail' | 'skip';
  message: string;
  /** Absent when the case didn't start. */
  host?: string;
  bytes: number;
  /** From the first byte to the end. */
  durationMs: number;
  ttfbMs: number | null;
  /** The latest, while the case runs. */
  liveBps?: number;
}

/** How far the making of a test file has come. */
export interface TestFilePreparation {
  uploaded: number;
  total: number;
  done: boolean;
  bps: number;
}

export interface DownloadTestAccount {
  loggedIn: boolean;
  tier: AccountTier;
  /** 0: not known. */
  vipEndTime: number;
  testFile: { name: string; size: number } | null;
  /** Connections of the case "hb-current". */
  concurrency: number;
  downloadHost?: string;
  /** What the service gave with the file's address. */
  serverConcurrent?: number;
  serverOrgSpeed?: number;
  testFilePrep?: TestFilePreparation;
  testFileGenerated?: boolean;
  testFileNote?: string;
}

/** Rates that weren't measured are null. */
export interface DownloadComparison {
  harbelBps: number | null;
  harbelSingleBps: number | null;
  bandwidthBps: number | null;
  thirdPartySingleBps: number | null;
  /** Of harbelBps to bandwidthBps. */
  ratio: number | null;
  conclusion: DiagConclusion;
}

export interface DownloadTestReport {
  account: DownloadTestAccount;
  cases: DownloadCaseResult[];
  comparison: DownloadComparison;
  /** Of a test file that was made for this test. */
  cleanup?: CleanupResult;
  totalBytes: number;
  startedAt: number;
  finishedAt: number;
}

export interface DownloadTestProgress {
  /** -1 while a test file is made; there is no result then. */
  index: number;
  total: number;
  result?: DownloadCaseResult;
  /** Absent where only the bytes have changed. */
  account?: DownloadTestAccount;
}

// Upload speed

export type UploadCaseId = 'tp-up' | 'up-large' | 'up-medium' | 'up-small' | 'up-folder';

export interface UploadTestCase {
  id: UploadCaseId;
  group: CaseGroup;
  label: string;
  desc: string;
  fileCount: number;
  totalBytes: number;
  /** It ends then, whatever has been sent. */
  longestMs: number;
  dirCount?: number;
}

const mebibyte = 2 ** 20;
const minute = 60_000;

/** The last one, the folder, runs only when the user asks for it. */
export const uploadTestCases: readonly Readonly<UploadTestCase>[] = [
  {
    id: 'tp-up',
    group: 'third-party',
    label: '第三方上行参考（Cloudflare · 单连接）',
    desc: '向 Cloudflare 测速节点单连接上传 8 秒（第三方不测并发）；单连接速度受往返时延与单流限制，只反映本机上行能力的下界',
    fileCount: 0,
    totalBytes: 0,
    longestMs: 8000,
  },
  {
    id: 'up-large',
    group: 'harbel',
    label: '单个大文件（512 MB）',
    desc: '按客户端上传通道策略上传一个大文件，计时 20 秒或传完，测持续上传速度',
    fileCount: 1,
    totalBytes: 512 * mebibyte,
    longestMs: 20_000,
  },
  {
    id: 'up-medium',
    group: 'harbel',
    label: '中等文件（8 × 32 MB）',
    desc: '多个文件并行，完整走完校验、申请上传、传输、提交',
    fileCount: 8,
    totalBytes: 256 * mebibyte,
    longestMs: 2 * minute,
  },
  {
    id: 'up-small',
    group: 'harbel',
    label: '小文件（200 × 1 MB）',
    desc: '测单文件固定开销与每秒完成文件数',
    fileCount: 200,
    totalBytes: 200 * mebibyte,
    longestMs: 2 * minute,
  },
  {
    id: 'up-folder',
    group: 'harbel',
    label: '文件夹（5,400 个小文件 · 5.27 GB）',
    desc: '54 个子目录 × 100 个文件（256 KB ~ 1.75 MB），含云端建目录，模拟整个文件夹上传',
    fileCount: 5400,
    totalBytes: 5400 * mebibyte,
    longestMs: 60 * minute,
    dirCount: 54,
  },
];

/** Milliseconds of one file, or of the average file. */
export interface UploadPhases {
  shaMs: number;
  applyMs: number;
  transferMs: number;
}

export interface UploadCaseResult extends UploadTestCase, RateStats {
  state: 'running' | 'ok' | 'fail' | 'skip' | 'cancelled';
  message: string;
  filesDone: number;
  filesFailed: number;
  /** The service had their content already, so nothing was sent. */
  filesInstant: number;
  bytes: number;
  durationMs: number;
  filesPerSec: number;
  /** Share of the progress that the allowance for fast uploads has carried; null: nothing was sent. */
  highSpeedRatio: number | null;
  host?: string;
  phases?: UploadPhases;
  firstError?: string;
  /** While files are sent: what is left, in milliseconds. */
  etaMs?: number | null;
  /** The latest, while the case runs. */
  liveBps?: number;
  /** What the making of the subfolders took. */
  mkdirMs?: number;
}

export interface UploadTestAccount {
  loggedIn: boolean;
  tier: AccountTier;
  /** 0: not known. */
  vipEndTime: number;
  /** 0: not known. */
  totalSpace: number;
  usedSpace: number;
  /** The allowance for fast uploads, where the account has one. */
  highSpeedFlow: { total: number; used: number } | null;
  /** For each file. */
  channelCount: number;
  /** Files sent at once. */
  fileConcurrency: number;
  nativePoolSize: number;
  /** What the user was uploading when the test began. */
  activeUserTasks: number;
  testDirName?: string;
  /** What the service said when the first file was to be sent. */
  serverChannelCount?: number;
  /** 0: no limit. */
  serverUploadSpeedKBps?: number;
  remainFlowSize?: number;
}

/** Rates that weren't measured are null. */
export interface UploadComparison {
  harbelBps: number | null;
  mediumBps: number | null;
  smallBps: number | null;
  folderBps: number | null;
  bandwidthBps: number | null;
  /** Of harbelBps to bandwidthBps. */
  ratio: number | null;
  /** Of folderBps to harbelBps. */
  folderVsLarge: number | null;
  conclusion: DiagConclusion;
}

export interface UploadTestReport {
  account: UploadTestAccount;
  cases: UploadCaseResult[];
  comparison: UploadComparison;
  cleanup: CleanupResult;
  cancelled: boolean;
  totalBytes: number;
  startedAt: number;
  finishedAt: number;
}

export interface UploadTestProgress {
  index: number;
  total: number;
  result: UploadCaseResult;
  /** Absent where only the bytes have changed. */
  account?: UploadTestAccount;
}

export interface UploadTestRequest {
  includeFolder: boolean;
}

// Sharing

export interface ReportShareRequest {
  connectivity?: ConnectivityReport;
  upload?: UploadTestReport;
  download?: DownloadTestReport;
}

export interface ReportShareResult {
  link: string;
  accessCode: string;
  shareKey: string;
  /** Of the report in the cloud. */
  fileName: string;
  dirName: string;
}

// Texts

export function formatDiagRate(bps: number | null | undefined): string {
  if (bps == null || !Number.isFinite(bps)) return '-';
  return bps >= 2 ** 20 ? `${(bps / 2 ** 20).toFixed(2)} MB/s` : `${Math.round(bps / 1024)} KB/s`;
}

export function formatDiagSize(bytes: number): string {
  if (bytes >= 2 ** 30) return `${(bytes / 2 ** 30).toFixed(2)} GB`;
  if (bytes >= 2 ** 20) return `${(bytes / 2 ** 20).toFixed(1)} MB`;
  return `${Math.max(0, Math.round(bytes / 1024))} KB`;
}

export function formatDiagDuration(ms: number): string {
  if (!Number.isFinite(ms) || ms <= 0) return '-';
  const seconds = Math.round(ms / 1000);
  return seconds < 60 ? `${seconds} 秒` : `${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`;
}

export const formatDiagPercent = (fraction: number) => `${Math.round(fraction * 100)}%`;
