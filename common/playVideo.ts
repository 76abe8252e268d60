import type { HostFailureCode } from './hostFailure';

/** A cloud video as a page hands it to the external player. */
export interface PlayVideoParams {
  /** The account that owns the file. */
  uin?: number;
  /** Empty when there is no stream of high definition. */
  highdefinitionUrl?: string;
  originalUrl?: string;
  fileid?: string;
  folderkey?: string;
  filename?: string;
  /** Times in milliseconds. */
  createtime?: number;
  modifytime?: number;
  filesize?: number;
  viptype?: number;
  /** `name=value`, as the host of the stream expects it. */
  cookie?: string;
}

/** A code says the failure to people. */
export type PlayerAnswer = { success: true } | { success: false; error: string; code?: HostFailureCode };

/** An error comes when a film breaks off that was shown before. */
export type PlayerEvent = { type: 'idle' } | { type: 'error'; data: string; code?: HostFailureCode };
