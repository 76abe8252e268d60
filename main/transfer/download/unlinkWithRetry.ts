import { unlink } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { createMainLogger } from '../../log/logger';

const log = createMainLogger('download-service');

export const mayPass = (code: string | undefined) => /^(EBUSY|EPERM|EACCES)$/.test(code ?? '');
export const retryPauseMs = 200;

/** Whether the file is gone. Whoever scans new files for viruses may hold it for a moment. */
export async function unlinkWithRetry(file: string, label: string): Promise<boolean> {
  for (let attempt = 1; ; attempt++) {
    try {
      await unlink(file);
      return true;
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === 'ENOENT') return true;
      if (attempt === 3 || !mayPass(code)) {
        log.warn(`[download] remove ${label} failed: ${code ?? 'unknown'}`);
        return false;
      }
    }
    await wait(retryPauseMs);
  }
}
