import { useRef, useState } from 'react';
import type { DiskItem } from '../../../../common/diskItem';
import { validateFileName } from '../../../drive/validateFileName';
import { useEditedName } from '../../../fileList/rows/useEditedName';
import type { useDepartures } from '../../../files/useDepartures';
import { translate } from '../../../foundation/i18n/i18n';
import { isPageCovered } from '../../../foundation/page/blockingOverlay';
import { isEditable } from '../../../foundation/page/useRefreshShortcut';
import { attempt } from '../../../kit/message/attempt';
import { showFailure } from '../../../kit/message/feedbackToast';
import { useSafeBox } from '../../service/useSafeBox';

/** Renames what lies in the open folder of the box, each in its row. */
export function useBoxNaming(folderKey: string, sendAway: ReturnType<typeof useDepartures>['sendAway']) {
  const { rename } = useSafeBox();
  const { editedId, draft, startEditing, stopEditing } = useEditedName();
  const [savedId, setSavedId] = useState<string>();
  const now = useRef({ folderKey, editedId });
  now.current = { folderKey, editedId };

  const save = async (item: DiskItem, name: string) => {
    setSavedId(item.key);
    const isTaken = await sendAway([item], () =>
      attempt(() => rename.runOrThrow(item, name), translate('重命名失败')),
    );
    setSavedId(undefined);
    const isBusy = isPageCovered() || isEditable(document.activeElement);
    const { current } = now;
    // As it was typed, unless its user has gone on to something else.
    if (!isTaken && !isBusy && current.folderKey === folderKey && current.editedId === undefined)
      startEditing(item.key, name);
  };
  return {
    startRename: (key: string) => startEditing(key),
    naming: {
      editedId,
      savedId,
      draft,
      cancel: stopEditing,
      commit(item: DiskItem, typed: string): void {
        const name = typed.trim();
        const problem = name === item.name ? '' : validateFileName(name);
        if (problem) {
          showFailure(problem);
          return;
        }
        stopEditing();
        if (name !== item.name) void save(item, name);
      },
    },
  };
}
