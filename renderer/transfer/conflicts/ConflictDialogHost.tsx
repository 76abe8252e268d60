import { useSyncExternalStore } from 'react';
import { usePauseInWriting } from '../../foundation/page/freeMoment';
import { ConflictDialog } from './ConflictDialog';
import type { NameQuestions } from './NameQuestions';

/** Asks about taken names, for whichever page has uploads. */
export function ConflictDialogHost({ questions }: { questions: NameQuestions }) {
  const question = useSyncExternalStore(questions.follow, questions.getOpen);
  const isTime = usePauseInWriting(question !== undefined);
  if (!question || !isTime) return null;
  const { conflict, answer } = question;
  // Each question begins with nothing chosen.
  return (
    <ConflictDialog
      key={conflict.fileName}
      conflictName={conflict.fileName}
      isFolder={conflict.isDir}
      isBlocked={conflict.isBlocked}
      onReplace={applyAll => answer({ action: 'replace', applyAll })}
      onSkip={applyAll => answer({ action: 'skip', applyAll })}
      onCancel={() => answer({ action: 'cancel', applyAll: false })}
    />
  );
}
