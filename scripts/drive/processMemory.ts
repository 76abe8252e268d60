import { readFileSync } from 'node:fs';

/** Of one process, parts that it shares with others counted in part, in MiB; 0 when it has just ended. */
export function processMemory(pid: number): number {
  try {
    return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1]) / 1024;
  } catch {
    return 0;
  }
}
