import { readFileSync } from 'node:fs';

/**
 * Of one process, parts that it shares with others counted in part, in MiB; 0 when it has just ended. Without the files
 * in its memory: the system can take them back, and its part of them depends on who else runs the same browser.
 */
export function processMemory(pid: number): number {
  try {
    const parts = readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8').matchAll(
      /^Pss_(?:Anon|Shmem):\s+(\d+)/gm,
    );
    return [...parts].reduce((sum, [, kilobytes]) => sum + Number(kilobytes), 0) / 1024;
  } catch {
    return 0;
  }
}
