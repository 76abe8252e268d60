import { useCallback, useRef, useState } from 'react';
import type { UploadConflict } from '../model/records';
import { askAboutConflicts, type ConflictChoice, type ConflictResolution } from './askAboutConflicts';

export interface ConflictDialogState {
  visible: boolean;
  currentConflict?: UploadConflict;
}

/** Has a person decide about names that are taken; `ConflictDialogHost` shows the questions. */
export function useConflictResolver() {
  const [conflictState, setConflictState] = useState<ConflictDialogState>({ visible: false });
  const pending = useRef<(choice: ConflictChoice) => void>(undefined);
  const last = useRef<Promise<unknown>>(Promise.resolve());

  /** A second upload asks when the first has its answers. */
  const resolveConflicts = useCallback((conflicts: UploadConflict[]): Promise<ConflictResolution> => {
    const ask = (currentConflict: UploadConflict) =>
      new Promise<ConflictChoice>(resolve => {
        pending.current = resolve;
        setConflictState({ visible: true, currentConflict });
      });
    const resolution = last.current.then(async () => {
      const answers = await askAboutConflicts(conflicts, ask);
      setConflictState({ visible: false });
      return answers;
    });
    last.current = resolution;
    return resolution;
  }, []);

  const answer = (choice: ConflictChoice) => {
    pending.current?.(choice);
    pending.current = undefined;
  };
  return {
    resolveConflicts,
    conflictState,
    handleReplace: (applyAll: boolean) => answer({ action: 'replace', applyAll }),
    handleSkip: (applyAll: boolean) => answer({ action: 'skip', applyAll }),
    handleCancel: () => answer({ action: 'cancel', applyAll: false }),
  };
}
