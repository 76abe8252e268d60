import { ConflictDialog } from './ConflictDialog';
import type { ConflictDialogState } from './useConflictResolver';

interface ConflictDialogHostProps {
  conflictState: ConflictDialogState;
  onReplace: (applyAll: boolean) => void;
  onSkip: (applyAll: boolean) => void;
  onCancel: () => void;
}

/** Belongs to each page that uploads with `useConflictResolver`. */
export function ConflictDialogHost({ conflictState, ...answers }: ConflictDialogHostProps) {
  const { visible, currentConflict } = conflictState;
  if (!visible || !currentConflict) return null;
  const { fileName, isDir, isBlocked } = currentConflict;
  // Each question begins with nothing chosen.
  return (
    <ConflictDialog
      key={fileName}
      conflictName={fileName}
      isFolder={isDir}
      isBlocked={isBlocked}
      {...answers}
    />
  );
}
