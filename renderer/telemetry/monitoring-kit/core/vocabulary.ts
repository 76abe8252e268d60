/*
 * Holds the names that the kit's parts share with the collectors, and two checks on reports:
 * whether a level counts as an error, and whether a message is one of the browser noises to leave
 * out.
 */
import type { ReportRecord } from '../../../../common/telemetry/reportBody';

/** All that reports about a page, in the words of the collectors. */
export type KitPluginName =
  | 'pv'
  | 'aid'
  | 'error'
  | 'device'
  | 'close'
  | 'pagePerformance'
  | 'webVitals'
  | 'spa'
  | 'api'
  | 'assetSpeed'
  | 'custom'
  | 'session'
  | 'blankScreen'
  | 'websocket'
  | 'reporting'
  | 'dau';

const errorLevels = new Set([
  'error',
  'sdk_error',
  'promise_error',
  'ajax_error',
  'script_error',
  'websocket_error',
  'image_error',
  'css_error',
  'media_error',
  'ret_error',
  'brige_error',
  'blank_screen',
  'custom_error',
  'page_not_found_error',
  'lazy_load_error',
]);

/**
 * A record without a level is no error: the set doesn't contain undefined.
 */
export const isErrorLevel = ({ level }: Pick<ReportRecord, 'level'>): boolean => errorLevels.has(level!);

/** Harmless, and told by browsers again and again. */
const untoldErrors = [
  'ResizeObserver loop limit exceeded',
  'ResizeObserver loop completed with undelivered notifications',
  "Failed to execute 'transaction'",
  'window.indexedDB.deleteDatabase is not a function',
];

/**
 * A part is enough, since browsers put other words around these texts.
 */
export const isUntoldError = (message: string): boolean => untoldErrors.some(text => message.includes(text));
