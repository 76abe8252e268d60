import type { UploadConflict } from '../model/records';

export interface ConflictChoice {
  action: 'replace' | 'skip' | 'cancel';
  applyAll: boolean;
}

export interface ConflictResolution {
  canceled: boolean;
  /** By name. */
  fileActions: Map<string, 'replace' | 'skip'>;
}

/** One question at a time. An answer for all holds for those of its kind that follow. */
export async function askAboutConflicts(
  conflicts: readonly UploadConflict[],
  ask: (conflict: UploadConflict) => Promise<ConflictChoice>,
): Promise<ConflictResolution> {
  const fileActions: ConflictResolution['fileActions'] = new Map();
  const forAll = new Map<string, 'replace' | 'skip'>();
  for (const conflict of conflicts) {
    const { fileName, isDir, isBlocked } = conflict;
    const kind = isBlocked ? 'blocked' : isDir ? 'folder' : 'file';
    let action = forAll.get(kind);
    if (!action) {
      const choice = await ask(conflict);
      if (choice.action === 'cancel') return { canceled: true, fileActions };
      action = choice.action;
      if (choice.applyAll) forAll.set(kind, action);
    }
    fileActions.set(fileName, action);
  }
  return { canceled: false, fileActions };
}
