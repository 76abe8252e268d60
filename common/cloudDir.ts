/** A cloud folder that a person has chosen. */
export interface CloudDir {
  dirKey: string;
  ppdirKey: string;
  name: string;
  /** As it is shown. */
  path: string;
}

/** Asks the main page to let a cloud folder be chosen. */
export interface CloudDirRequest {
  requestId: string;
}

export interface CloudDirAnswer extends CloudDirRequest {
  /** Null when the choice was cancelled. */
  result: CloudDir | null;
}
