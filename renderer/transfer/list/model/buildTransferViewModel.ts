import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import type { TransferSpeedSample, TransferViewModel } from './records';
import { toTransferRow } from './toTransferRow';

type Tasks = readonly TransferTaskSnapshot[];

/** The three lists as rows, in the orders that the page shows. */
export function buildTransferViewModel(
  uploads: Tasks,
  downloads: Tasks,
  offline: Tasks,
  _sample: TransferSpeedSample | undefined,
  isVip: boolean,
  _expandedIds: ReadonlySet<string>,
): Omit<TransferViewModel, 'pendingUploadCount'> {
  const allTasks = [
    ...uploads.map(task => toTransferRow(task, 'up', undefined, { isVip })),
    ...downloads.map(task => toTransferRow(task, 'down', undefined, { isVip })),
    ...offline.map(task => toTransferRow(task, 'down', undefined, { isVip })),
  ];
  return {
    allTasks,
    uploading: allTasks.filter(({ raw }) => raw.status !== 'completed'),
    completed: allTasks.filter(({ raw }) => raw.status === 'completed'),
    groupChildIds: new Map(),
    hasRunningTasks: allTasks.some(({ actionsKind }) => actionsKind === 'running'),
    hasActiveTasks: allTasks.some(({ actionsKind }) => actionsKind === 'running' || actionsKind === 'paused'),
    hasFailedTasks: allTasks.some(({ actionsKind }) => actionsKind === 'failed'),
    hasCompletedTasks: allTasks.some(({ raw }) => raw.status === 'completed'),
    uploadHasRunningTasks: allTasks.some(({ dir, actionsKind }) => dir === 'up' && actionsKind === 'running'),
    downloadHasRunningTasks: allTasks.some(
      ({ dir, actionsKind }) => dir === 'down' && actionsKind === 'running',
    ),
    uploadOverviewLabel: '',
    downloadOverviewLabel: '',
    uploadOverviewDesc: '',
    downloadOverviewDesc: '',
  };
}
