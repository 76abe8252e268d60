import { mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildThreads } from './build.mjs';

/** Tests run the sources, and each thread would translate its own anew: that costs more than most tests. */
export default async function setUp() {
  const folder = mkdtempSync(path.join(tmpdir(), 'threads-'));
  writeFileSync(path.join(folder, 'package.json'), '{"type": "module"}');
  symlinkSync(fileURLToPath(new URL('../node_modules', import.meta.url)), path.join(folder, 'node_modules'));
  process.env.BUILT_THREADS = path.join(folder, 'built');
  await buildThreads(process.env.BUILT_THREADS);
}
