import type { TransferRowModel, TransferViewModel } from './records';

export type TransferTab = 'upload' | 'download' | 'completed';
export type CompletedFilter = 'all' | 'uploaded' | 'downloaded';

/** The rows of the upload or download tab: what moves first, and what has failed last. */
export function selectTransferTabRows(
  allTasks: readonly TransferRowModel[],
  dir: TransferRowModel['dir'],
): readonly TransferRowModel[] {
  return allTasks.filter(row => row.dir === dir && row.raw.status !== 'completed');
}

/** The rows of the tab of finished tasks. */
export function selectCompletedRows(
  completed: readonly TransferRowModel[],
  filter: CompletedFilter,
): readonly TransferRowModel[] {
  if (filter === 'all') return completed;
  const dir = filter === 'uploaded' ? 'up' : 'down';
  return completed.filter(row => row.dir === dir);
}

/** What the tabs say in their parentheses. A folder counts once, however many files it holds. */
export function countTransferTabs({
  allTasks,
  completed,
  pendingUploadCount,
}: Pick<TransferViewModel, 'allTasks' | 'completed' | 'pendingUploadCount'>): Record<TransferTab, number> {
  const counts = { upload: pendingUploadCount, download: 0, completed: 0 };
  for (const { isChild, dir, raw } of allTasks) {
    if (isChild || raw.status === 'completed' || raw.status === 'done') continue;
    counts[dir === 'up' ? 'upload' : 'download'] += 1;
  }
  for (const { isChild } of completed) if (!isChild) counts.completed += 1;
  return counts;
}
