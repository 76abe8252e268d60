import { type Folders, foldersAround } from './foldersAround';
import type { TransferActionsKind, TransferViewModel } from './records';
import type { TaskRow } from './TaskRow';

/** How many files are in which state, and what the tabs tell and offer. */
export function countRows(rows: readonly TaskRow[], folders: Folders, expandedIds: ReadonlySet<string>) {
  const noFiles = (): Record<TransferActionsKind, number> => ({ running: 0, paused: 0, done: 0, failed: 0 });
  const files = { up: noFiles(), down: noFiles() };
  const tabCounts = { upload: 0, download: 0, completed: 0 };
  const nothing = { canStart: false, canPause: false, canCancel: false };
  const tabActions: TransferViewModel['tabActions'] = { upload: { ...nothing }, download: { ...nothing } };

  for (const { raw, dir, actionsKind, isGroup } of rows) {
    if (!isGroup) files[dir][actionsKind] += 1;
    const around = foldersAround(raw, folders);
    const { status } = around.at(-1) ?? raw;
    const tab = status === 'completed' ? 'completed' : dir === 'up' ? 'upload' : 'download';
    if (!around.length && status !== 'done') tabCounts[tab] += 1;
    if (tab === 'completed' || !around.every(({ id }) => expandedIds.has(id))) continue;
    const actions = tabActions[tab];
    actions.canStart ||= actionsKind === 'paused' || actionsKind === 'failed';
    actions.canPause ||= actionsKind === 'running' && raw.kind === 'normal';
    actions.canCancel ||= actionsKind === 'running' || actionsKind === 'paused';
  }
  return { files, tabCounts, tabActions };
}
