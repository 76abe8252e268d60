import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { findFolders, foldersAround } from './foldersAround';
import type { TransferSpeedSample } from './records';

type Tasks = readonly TransferTaskSnapshot[];

/** How fast the running tasks are, and the folders that hold them. A stalled one counts, with a speed of 0. */
export function aggregateTransferSpeeds(
  lists: readonly Tasks[],
  stalledIds: ReadonlySet<string>,
): TransferSpeedSample {
  const folders = findFolders(lists);
  const byTask = new Map<string, number>();
  const byDir = new Map<string, number>();
  const speeds = { upload: 0, download: 0 };
  const running = { upload: 0, download: 0 };
  for (const tasks of lists) {
    for (const task of tasks) {
      const { id, status, direction, bytesPerSec } = task;
      if (status !== 'running' || bytesPerSec === undefined) continue;
      const speed = stalledIds.has(id) ? 0 : bytesPerSec;
      byTask.set(id, speed);
      speeds[direction] += speed;
      running[direction] += 1;
      for (const folder of foldersAround(task, folders))
        byDir.set(folder.id, (byDir.get(folder.id) ?? 0) + speed);
    }
  }
  return {
    byTask,
    byDir,
    uploadSpeed: speeds.upload,
    downloadSpeed: speeds.download,
    uploadRunning: running.upload,
    downloadRunning: running.download,
  };
}
