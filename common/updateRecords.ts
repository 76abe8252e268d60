export interface UpdateInfo {
  version: string;
  releaseDate: string;
  releaseNotes?: string;
}

export interface UpdateProgress {
  bytesTransferred: number;
  totalBytes: number;
  percent: number;
  bytesPerSecond: number;
}

/** What pages hear of an update on its way. */
export type UpdateEvent =
  | { type: 'checking' | 'not-available' }
  | { type: 'available' | 'verifying' | 'downloaded'; info: UpdateInfo }
  | { type: 'progress'; progress: UpdateProgress }
  | { type: 'ready-to-install'; info: UpdateInfo; verify: 'passed' | 'skipped' }
  | { type: 'verify-failed'; info: UpdateInfo; error: string }
  | { type: 'error'; error: string };

export type UpdateState =
  | { status: 'idle' | 'checking' | 'not-available' | 'error'; info: null }
  | { status: 'downloading'; info: UpdateInfo | null }
  | { status: 'available' | 'verifying' | 'downloaded' | 'ready-to-install'; info: UpdateInfo };

/** The answer to a check that shows nothing on the way. */
export interface UpdateCheck {
  hasUpdate: boolean;
  /** Nobody knows whether there is one. */
  failed?: boolean;
  /** There is one, but this user may not install it. */
  isForAdministrator?: boolean;
  latestVersion?: string;
  releaseNotes?: string;
}
