import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Release } from '../../main/update/updater/releaseManifest';
import { clientFiles } from '../../packaging/clientFiles';
import { releaseKey, writeRelease } from '../../packaging/writeRelease';

/**
 * Packs the built client as any build of version 1.0.0, each into a folder of its own, and signs all with one key. Files
 * can get another content.
 */
export function clientPacker(
  folder: string,
): (build: number, contents?: Record<string, string>) => Promise<Release> {
  const files = clientFiles(fileURLToPath(new URL('../..', import.meta.url)));
  const key = releaseKey(path.join(folder, 'key.pem'));
  return (build, contents = {}) =>
    writeRelease({
      version: `1.0.0.${build}`,
      commit: '',
      notes: '',
      files: files.map(file => {
        const content = contents[file.name];
        return content === undefined ? file : { name: file.name, content };
      }),
      key,
      into: path.join(folder, `${build}`),
    });
}
