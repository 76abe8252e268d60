import { useState } from 'react';
import { validateFileName } from '../../drive/validateFileName';
import { useEditedName } from '../../fileList/rows/useEditedName';
import { messageOf, NetworkOfflineError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { showFailure } from '../../kit/message/feedbackToast';
import { useAlbumActions } from '../library/useAlbumActions';
import type { AlbumGroup } from '../records';

/** New names for albums, and their end. */
export function useGroupChanges(groups: readonly AlbumGroup[]) {
  const { renameGroup, deleteGroup } = useAlbumActions();
  const { editedId, draft, startEditing, stopEditing, resumeEditing } = useEditedName();
  /** The album that the user is asked about. */
  const [deleted, setDeleted] = useState<AlbumGroup>();

  /** Why an album can't have this name; empty when it can. */
  const problemOf = (name: string, groupId?: number) =>
    validateFileName(name) ||
    (groups.some(group => group.groupId !== groupId && group.groupName === name)
      ? translate('已存在同名分组')
      : '');

  return {
    problemOf,
    renamedId: editedId,
    draft,
    startRename: (groupId: number) => startEditing(String(groupId)),
    stopRename: stopEditing,
    async rename({ groupId, groupName }: AlbumGroup, name: string): Promise<void> {
      const isKept = !name || name === groupName;
      const problem = isKept ? '' : problemOf(name, groupId);
      if (problem) {
        showFailure(problem);
        return;
      }
      stopEditing();
      if (isKept) return;
      const isTaken = await attempt(() => renameGroup.runOrThrow(groupId, groupName, name));
      if (!isTaken) resumeEditing(String(groupId), name);
    },
    deleted,
    isDeleting: deleteGroup.state.status === 'pending',
    askToDelete: setDeleted,
    keepGroup: () => setDeleted(undefined),
    async deleteGroup(): Promise<void> {
      const { groupId, groupName } = deleted!;
      try {
        await deleteGroup.runOrThrow(groupId, groupName);
      } catch (error) {
        showFailure(messageOf(error));
        if (error instanceof NetworkOfflineError) return;
      }
      setDeleted(undefined);
    },
  };
}
