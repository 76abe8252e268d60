/** Where a file's content can be fetched for a while. */
export interface DownloadLink {
  fileId: string;
  fileName: string;
  fileSize: number;
  downloadUrl: string;
  /** One cookie as "name=value"; empty when the address needs none. */
  cookie: string;
  downloadIp: string;
  fileSha1: string;
  /** Of the file when it had this content, if the service tells it. */
  fileVersion?: number;
  /** Its name and folder at that time, if the service tells them: the list that it was chosen from may be old. */
  nameNow?: string;
  parentNow?: string;
  /** In bytes per second; 0 means no limit. */
  speedLimit: number;
  /** 1 high, 2 normal. */
  highPrority: 1 | 2;
  /** How many connections may fetch the file at a time. */
  channelCount?: number;
  blockSize: number;
}

/** Several items, zipped by the service while they are sent. */
export interface PackDownloadInfo {
  downloadUrl: string;
  cookie: string;
  /** Percent-encoded, without ".zip". */
  zipFileName: string;
}
