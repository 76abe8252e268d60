import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Release } from '../../main/update/updater/releaseManifest';
import { clientFiles } from '../../scripts/release/clientFiles';
import { releaseKey, writeRelease } from '../../scripts/release/writeRelease';

/** Packs the built client as any build of version 1.0.0, each into a folder of its own, and signs all with one key. */
export function clientPacker(folder: string): (build: number) => Promise<Release> {
  const files = clientFiles(fileURLToPath(new URL('../..', import.meta.url)));
  const key = releaseKey(path.join(folder, 'key.pem'));
  return build =>
    writeRelease({
      version: `1.0.0.${build}`,
      commit: '',
      notes: '',
      files,
      key,
      into: path.join(folder, `${build}`),
    });
}
