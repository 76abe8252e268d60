import { readdirSync, readFileSync } from 'node:fs';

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

/** The memory of a process and all that it started, shared parts counted once, in MiB. */
export function memoryOf(pid: number): number {
  const children = readdirSync('/proc').filter(name => {
    try {
      // The name before the parent may hold anything, but no line break.
      return Number(/\) \S (\d+)/.exec(readFileSync(`/proc/${name}/stat`, 'utf8'))?.[1]) === pid;
    } catch {
      return false;
    }
  });
  return children.reduce((sum, child) => sum + memoryOf(Number(child)), processMemory(pid));
}

/** What the processes have worked since their start, in milliseconds. */
export const processorTime = (pids: number[]): number =>
  pids.reduce((sum, pid) => {
    const [user, system] = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]!.split(' ').slice(11);
    return sum + (Number(user) + Number(system)) * 10;
  }, 0);
