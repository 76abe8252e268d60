import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { findFolders, foldersAround } from './foldersAround';
import { type Looks, speedOf } from './looks';
import type { TransferSpeedSample } from './records';

/** How fast running tasks are, folders among them. What lies in a folder counts with it. */
export function measureSpeeds(
  lists: readonly (readonly TransferTaskSnapshot[])[],
  looks: Looks,
): TransferSpeedSample {
  const folders = findFolders(lists);
  const byTask = new Map<string, number>();
  const speeds = { upload: 0, download: 0 };
  for (const tasks of lists) {
    for (const task of tasks) {
      const speed = task.status === 'running' ? speedOf(task, looks) : undefined;
      if (!speed) continue;
      byTask.set(task.id, speed);
      if (!foldersAround(task, folders).length) speeds[task.direction] += speed;
    }
  }
  return { byTask, uploadSpeed: speeds.upload, downloadSpeed: speeds.download };
}
