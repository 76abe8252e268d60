import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

/** A run has a temporary folder of its own, which goes with it: tests also kill programs, and those tidy up nothing. */
export default function setUp() {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-tests-'));
  process.env.TMPDIR = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
