import { Downloads } from './download/Downloads';
import type { DownloadEngine } from './types';

export * from './download/checkpointFormat';
export * from './types';

export function download(): DownloadEngine {
  return new Downloads();
}
