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

/** One question at a time. An answer for all holds for the files that follow, or for the folders. */
export async function askAboutConflicts(
  conflicts: readonly UploadConflict[],
  ask: (conflict: UploadConflict) => Promise<ConflictChoice>,
): Promise<ConflictResolution> {
  const fileActions: ConflictResolution['fileActions'] = new Map();
  const forAll = new Map<boolean, 'replace' | 'skip'>();
  for (const conflict of conflicts) {
    const { fileName, isDir } = conflict;
    let action = forAll.get(isDir);
    if (!action) {
      const choice = await ask(conflict);
      if (choice.action === 'cancel') return { canceled: true, fileActions };
      action = choice.action;
      if (choice.applyAll) forAll.set(isDir, action);
    }
    fileActions.set(fileName, action);
  }
  return { canceled: false, fileActions };
}
