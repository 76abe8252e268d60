import type { Fields } from '../../../../common/isRecord';
import type { ReportRecord } from '../../../../common/telemetry/reportBody';
import type { KitPluginName } from './vocabulary';

type Records = readonly ReportRecord[];
/** Takes records out, or changes them. Without an answer they stay as they were. */
type RecordsHook = (records: ReportRecord[]) => ReportRecord[] | undefined;

/** What a hook may ask of the kit, and add to all that it reports from then on. */
export interface HookedKit {
  readonly config: KitConfig;
  extendBean(fields: Fields): void;
  updateSnapshootInfo(changes: Fields): void;
}

export interface KitHooks {
  onNewOxwell?(kit: HookedKit): void;
  /** Before records are made by hand, and before a plugin starts. */
  onBeforeCollect?(kit: HookedKit): void;
  onCollected?: RecordsHook;
  onBeforeProcess?: RecordsHook;
  onProcessed?: RecordsHook;
  /** The last look at what leaves. When it fails, nothing does: it takes out what is private. */
  onBeforeSend?(records: ReportRecord[]): ReportRecord[];
  /** The collector's rates leave these out: they are never sent. */
  onLeftOut?(records: Records): void;
  /** The result is the collector's answer, or only true for what the browser has taken from a page that goes. */
  onSended?(records: Records, result: { isErr: boolean; result: unknown }): void;
  /** No try has worked. */
  onSendFail?(records: Records, failure: unknown): void;
  /** Takes what the browser doesn't take from a page that goes. */
  onBeaconRefused?(address: string, body: string): void;
  onConfigChange?(config: KitConfig): void;
  onBeforeDestroy?(): void | Promise<void>;
  /** Nothing will be sent any more: the collector has been away for too long. */
  onDestroyed?(): void;
}

/** In milliseconds. */
const slowLimits = { slowResourceThreshold: 3000, slowApiThreshold: 5000, slowFirstScreenThreshold: 1800 };
type SlowLimits = typeof slowLimits;

/** Nothing is slow while nobody wants to know. */
export const isSlow = ({ forceReportSlowLog: slow }: KitConfig, limit: keyof SlowLimits, duration: number) =>
  Boolean(slow) && duration > ((typeof slow === 'object' ? slow[limit] : undefined) ?? slowLimits[limit]);

export interface KitConfig extends KitHooks {
  /** The collector's name for what is reported here. Without one nothing is sent. */
  id: string;
  /** Given to collectors that know products in place of topics. */
  appKey?: string;
  /** Whose client it is; empty for nobody's. */
  uid: string;
  /** The device; empty for a new one. */
  aid?: string;
  version?: string;
  env: string;
  /** Reported in place of the page's own address. */
  pageUrl?: string;
  urlHandler?(address: string): string;
  hostUrl: { url?: string; whiteListUrl?: string };
  /** So long it must be quiet before records leave. */
  delay: number;
  maxBatchReportLength: number;
  /** So often one message or address may come in a minute; 0 for any number. */
  repeat: number;
  /** Which share of the records is sent, from 0 to 1, for all plugins or by plugin. */
  sample: number | Fields;
  /** Of a message, in characters; 0 for as many as usual. */
  maxLength: number;
  /** Whether users on the collector's list are watched in full. */
  whiteList: boolean;
  /** What it watches by itself, with options. */
  plugin: Partial<Record<KitPluginName, unknown>>;
  /** Without it, requests wait for `ready`. */
  reportImmediately: boolean;
  forceReportErrorLog: boolean;
  forceReportSlowLog: boolean | Partial<SlowLimits>;
  compress: boolean;
  sendPvImmediately: boolean;
  enableRetry: boolean;
  maxRetryCount: number;
  addXTopicKey: boolean;
  /** Where failures of the kit itself go; without it, to what is reported here. */
  errorTopic?: string;
  /** Sent with every body. */
  extField: Fields;
  /** Added to every record. */
  ext1?: string;
  ext2?: string;
  ext3?: string;
  /** Addresses that contain one of these are nobody's business. */
  ignoredAddresses: readonly string[];
  logHandler?(level: number, line: string): void;
  getNetworkType?(answer: (type: string) => void): void;
  websocketHack?: boolean;
  extraPerformanceData?: { engineInit: number; bundleLoad: number };
}

/** What its owner says; the rest is the profile's. */
export type KitOptions = Partial<Omit<KitConfig, 'hostUrl'>> & { hostUrl?: string | KitConfig['hostUrl'] };

export const usualLength = 102_400;

export const commonDefaults = {
  id: '',
  uid: '',
  env: 'production',
  hostUrl: {},
  delay: 1000,
  maxBatchReportLength: 400,
  repeat: 60,
  sample: 1,
  maxLength: usualLength,
  whiteList: true,
  reportImmediately: true,
  forceReportErrorLog: false,
  forceReportSlowLog: false,
  compress: false,
  sendPvImmediately: false,
  enableRetry: false,
  maxRetryCount: 3,
  addXTopicKey: false,
  extField: {},
  ignoredAddresses: [],
} satisfies Partial<KitConfig>;
