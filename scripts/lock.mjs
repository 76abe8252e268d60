import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** Runs the work while no other process holds the same lock; the lock of a process that died is taken over. */
export async function withLock(folder, work) {
  const owner = path.join(folder, 'pid');
  for (let left = false; ; ) {
    try {
      mkdirSync(folder);
      writeFileSync(owner, String(process.pid));
      break;
    } catch (error) {
      if (error.code !== 'EEXIST') throw error;
      // Between the folder and the file in it there is a moment: a lock without an owner gets a second look.
      const abandoned = !isAlive(owner);
      if (abandoned && left) rmSync(folder, { recursive: true, force: true });
      left = abandoned;
      await wait(200);
    }
  }
  try {
    return await work();
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

function isAlive(owner) {
  try {
    process.kill(Number(readFileSync(owner, 'utf8')), 0);
    return true;
  } catch (error) {
    return error.code === 'EPERM';
  }
}
