import { mkdirSync, writeFileSync } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('main');

const longestMs = 30 * 24 * 60 * 60 * 1000;

/**
 * The browser leaves a dump here when one of its processes dies. Dumps hold pieces of pages: they never leave the
 * machine, and go with the logs of their time.
 */
export function startCrashCapture(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(path.join(folder, 'app_start_time'), String(Date.now()));
  } catch (error) {
    log.warn('dumps may not be kept:', error);
  }
  void removeOldDumps(folder).catch(() => {});
}

async function removeOldDumps(folder: string): Promise<void> {
  for (const name of await readdir(folder, { recursive: true })) {
    const file = path.join(folder, name);
    const { mtimeMs } = await stat(file);
    if (name.endsWith('.dmp') && Date.now() - mtimeMs > longestMs) await rm(file);
  }
}
