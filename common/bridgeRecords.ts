/** A tab as the tab bar shows it. */
export interface TabInfo {
  tabId: string;
  title: string;
  url: string;
}

export type TabRequest = TabInfo;

export type TabEvent =
  | { type: 'activated'; tabId: string }
  | { type: 'added'; tabId: string; title: string; url: string }
  | { type: 'removed'; tabId: string };

export type WindowEvent =
  | 'maximize'
  | 'unmaximize'
  | 'enter-full-screen'
  | 'leave-full-screen'
  /** A frame in the page shows the browser's words about a failure. */
  | 'frame-failed';

export type PowerEvent = 'suspend' | 'resume';

export interface WebWindowRequest {
  url: string;
  title?: string;
  width?: number;
  height?: number;
  /** Windows of the same key are one window; the address when absent. */
  key?: string;
}

export interface OpenSettingsRequest {
  section?: string;
}

export type SignInProvider = 'tolvo' | 'yelk';

/** What the sign-in page tells of a finished sign-in. The host finds the credential itself when it isn't in here. */
export interface SignInResult {
  method: SignInProvider;
  uid?: string;
  uidKey?: string;
}

/** One line of a page's logger, on its way to the day's file. */
export interface RendererLogLine {
  level: string;
  mod: string;
  line: string;
}

/** The last so many days, today included, or every day there is. */
export type LogDays = number | 'all';

export interface LogCollection {
  zipPath: string;
  sizeBytes: number;
  fileCount: number;
  files: string[];
}

export type LogExport =
  { ok: true; savedPath: string } | { ok: false; canceled: true } | { ok: false; error: string };
