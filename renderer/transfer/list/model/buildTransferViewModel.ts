import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import { overviewOf } from './overviewOf';
import type { TransferSpeedSample, TransferViewModel } from './records';
import { TransferRows } from './TransferRows';

type Tasks = readonly TransferTaskSnapshot[];

/** The three lists as the page shows them. Who asks often hands in the same `rows` each time. */
export function buildTransferViewModel(
  uploads: Tasks,
  downloads: Tasks,
  offline: Tasks,
  sample: TransferSpeedSample,
  isVip: boolean,
  expandedIds: ReadonlySet<string>,
  rows = new TransferRows(),
): Omit<TransferViewModel, 'pendingUploadCount'> {
  const { lists, files, ...layout } = rows.follow([uploads, downloads, offline], sample, isVip, expandedIds);
  const { up, down } = files;
  const upload = overviewOf({ speed: sample.uploadSpeed, files: up, isVip });
  const download = overviewOf({ speed: sample.downloadSpeed, files: down, isVip });
  const hasRunningTasks = up.running + down.running > 0;
  return {
    ...layout,
    // Most of the lists are not shown, most of the time: whoever reads one has it made.
    get allTasks() {
      return lists.allTasks.read();
    },
    get uploading() {
      return lists.uploading.read();
    },
    get completed() {
      return lists.completed.read();
    },
    get uploadRows() {
      return lists.upload.read();
    },
    get downloadRows() {
      return lists.download.read();
    },
    hasRunningTasks,
    hasActiveTasks: hasRunningTasks || up.paused + down.paused > 0,
    hasFailedTasks: up.failed + down.failed > 0,
    hasCompletedTasks: layout.tabCounts.completed > 0,
    uploadHasRunningTasks: up.running > 0,
    downloadHasRunningTasks: down.running > 0,
    uploadOverviewLabel: upload.label,
    uploadOverviewDesc: upload.desc,
    downloadOverviewLabel: download.label,
    downloadOverviewDesc: download.desc,
  };
}
