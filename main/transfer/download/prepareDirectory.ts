import { mkdirSync, realpathSync } from 'node:fs';
import { assertDestinationMounted } from './recordedDestination';

/** Answers the folder's real path. A missing one is made; the disk that it belongs on must be there. */
export function prepareDirectory(directory: string): string {
  assertDestinationMounted(directory);
  mkdirSync(directory, { recursive: true });
  const real = realpathSync.native(directory);
  assertDestinationMounted(real);
  return real;
}
