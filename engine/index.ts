import { Downloads } from './download/Downloads';
import type { HashThreads } from './hash/HashThreads';
import type { DownloadEngine, UploadEngine } from './types';
import { Uploads } from './upload/Uploads';

export * from './download/checkpointFormat';
export { partPrefix } from './download/PartFiles';
export { recoveryPrefix } from './download/placing';
export { type FileHash, type HashOptions, HashThreads } from './hash/HashThreads';
export type { FileContent, FileMark, FileVersion } from './hash/messages';
export { onlyOrdinaryFile } from './hash/readBack';
export { trustedCertificates } from './trustedCertificates';
export * from './types';

/** The threads may serve others, too. */
export function download(threads: HashThreads): DownloadEngine {
  return new Downloads(threads);
}

export function upload(threads: HashThreads): UploadEngine {
  return new Uploads(threads);
}
