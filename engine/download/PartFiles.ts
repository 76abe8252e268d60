import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import path from 'node:path';

/** Begins the names of files that can't be continued. */
export const partPrefix = '.harbel-part-';

/** Names the files of downloads that can't be continued, and removes those that a killed process has left behind. */
export class PartFiles {
  private readonly machine = machineName();
  private readonly own = `${partPrefix}${this.machine}-${process.pid}-`;
  private readonly folders = new Map<string, Promise<void>>();
  private lastNumber = 0;

  /** Has to be awaited before the first name in a folder. */
  tidy(folder: string): Promise<void> | undefined {
    let tidying = this.folders.get(folder);
    if (!tidying) this.folders.set(folder, (tidying = this.removeLeftovers(folder)));
    return tidying;
  }

  name(folder: string): string {
    return `${folder}${path.sep}${this.own}${++this.lastNumber}`;
  }

  private async removeLeftovers(folder: string): Promise<void> {
    for (const name of await readdir(folder).catch(() => [])) {
      if (!name.startsWith(partPrefix)) continue;
      const [machine, owner] = name.slice(partPrefix.length).split('-');
      if (machine !== this.machine) continue;
      const file = path.join(folder, name);
      if (!(await isInUse(file, Number(owner)))) await rm(file, { force: true }).catch(() => {});
    }
  }
}

/** The folder may be shared with other machines. */
function machineName(): string {
  let id = '';
  try {
    id = readFileSync('/etc/machine-id', 'utf8');
  } catch {}
  return createHash('sha256').update(`${id}${hostname()}`).digest('hex').slice(0, 8);
}

/** A process before this one may have had its number. */
async function isInUse(file: string, owner: number): Promise<boolean> {
  if (owner === process.pid) {
    const about = await lstat(file).catch(() => undefined);
    return !!about && about.mtimeMs >= Date.now() - process.uptime() * 1000;
  }
  try {
    process.kill(owner, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ESRCH';
  }
}
