import type { TransferTaskSnapshot } from '../../../../common/transferTask';

/** By their ids. */
export type Folders = ReadonlyMap<string, TransferTaskSnapshot>;

const none: readonly TransferTaskSnapshot[] = [];

export function findFolders(lists: readonly (readonly TransferTaskSnapshot[])[]): Folders {
  const folders = new Map<string, TransferTaskSnapshot>();
  for (const tasks of lists) for (const task of tasks) if (task.isDir) folders.set(task.id, task);
  return folders;
}

/** The folders that a task lies in, from the inside out. */
export function foldersAround({ parentId }: TransferTaskSnapshot, folders: Folders) {
  let folder = parentId && folders.get(parentId);
  if (!folder) return none;
  const around: TransferTaskSnapshot[] = [];
  // In a damaged list, folders may lie in each other.
  while (folder && !around.includes(folder)) {
    around.push(folder);
    folder = folder.parentId && folders.get(folder.parentId);
  }
  return around;
}
