import { closeSync, mkdirSync, openSync, rmSync } from 'node:fs';
import path from 'node:path';
import { Installation } from '../main/update/updater/Installation';
import type { Release } from '../main/update/updater/releaseManifest';
import { unpackPackage } from '../main/update/updater/unpackPackage';

/** Puts a release where people start it. Data and versions that are there stay. */
export async function installRelease(
  { version, file, sha256 }: Release,
  from: string,
  home: string,
): Promise<void> {
  const installation = new Installation(path.resolve(home), { version, commit: '', updateKey: '' });
  mkdirSync(installation.versions, { recursive: true });
  const opened = openSync(path.join(from, file), 'r');
  try {
    const draft = installation.draft();
    await unpackPackage(opened, draft);
    // Whatever fails, the client that is there still has to start. Only the same build has to go first.
    const needless = installation.isCurrent ? ['current', 'fallback', 'failed'] : ['fallback', 'failed'];
    for (const left of needless) rmSync(path.join(home, left), { force: true });
    await installation.add(draft, version, sha256);
  } finally {
    closeSync(opened);
  }
  installation.placeLauncher();
  installation.link('current', version);
}
