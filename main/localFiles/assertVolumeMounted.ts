import { statSync } from 'node:fs';
import path from 'node:path';
import { HostFailure } from '../../common/hostFailure';

const volumes = '/Volumes';

/**
 * On macOS the folder of an ejected disk may stay behind on the system disk, and a download would fill that one
 * instead. The platform and the look-up are arguments for tests elsewhere.
 */
export function assertVolumeMounted(
  target: string,
  platform = process.platform,
  look: (folder: string) => { dev: number; isDirectory(): boolean } | undefined = folder =>
    statSync(folder, { throwIfNoEntry: false }),
): void {
  if (platform !== 'darwin') return;
  const volume = /^\/Volumes\/[^/]+/.exec(path.posix.resolve(target))?.[0];
  if (!volume) return;
  const status = look(volume);
  if (!status?.isDirectory() || status.dev === look(volumes)?.dev) {
    throw new HostFailure('download/volume-missing');
  }
}
