// Packs the client into release/<version>/, from where it can be offered to installed ones:
//   npm run release -- --build=97 --notes="What is new" [--install=DIR]
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { deriveBuildVersion } from '../common/version/buildVersion';
import { clientFiles } from '../packaging/clientFiles';
import { installRelease } from '../packaging/installRelease';
import { releaseKey, writeRelease } from '../packaging/writeRelease';
import { build } from './build.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const text = { type: 'string' } as const;
const { values } = parseArgs({ options: { build: text, notes: text, install: text } });

/**
 * Gives what git prints, without the line break at its end. Where git can't be started, stdout is
 * null and the result is an empty string.
 */
const git = (...args: string[]) =>
  (spawnSync('git', args, { cwd: root, encoding: 'utf8' }).stdout ?? '').trim();

// A failure in here ends as one plain line and exit code 1, without a stack trace.
try {
  // An empty value counts as missing, too.
  if (!values.build || !values.notes) {
    throw new Error(
      'Name the build number, and what is new for people: npm run release -- --build=97 --notes="…"',
    );
  }
  const { version: base } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'));
  const version = deriveBuildVersion(base, Number(values.build));
  const into = path.join(root, 'release', version);
  // Must be finished before the next step, which gathers the client's files from the project
  // folder and packs them.
  await build();
  const release = await writeRelease({
    version,
    commit: git('rev-parse', 'HEAD'),
    notes: values.notes,
    files: clientFiles(root),
    key: releaseKey(process.env.VD_RELEASE_KEY ?? path.join(root, 'release/key.pem')),
    into,
  });
  // Counts a megabyte as 1,000,000 bytes and rounds: 12,600,000 becomes 13 MB, and less than half
  // a megabyte becomes 0 MB.
  const inMegabytes = (bytes: number) => `${Math.round(bytes / 1e6)} MB`;
  console.log(`${into}: ${inMegabytes(release.size)}, unpacked ${inMegabytes(release.unpackedSize)}`);
  // Installs from the folder just written, so it can only come after writeRelease.
  if (values.install) {
    await installRelease(release, into, values.install);
    console.log(`installed: ${path.join(values.install, 'harbel')}`);
  }
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
