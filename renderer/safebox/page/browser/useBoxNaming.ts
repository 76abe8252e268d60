import { useRef, useState } from 'react';
import type { DiskItem } from '../../../../common/diskItem';
import { validateFileName } from '../../../drive/validateFileName';
import { useEditedName } from '../../../fileList/rows/useEditedName';
import type { useDepartures } from '../../../files/useDepartures';
import { translate } from '../../../foundation/i18n/i18n';
import { attempt } from '../../../kit/message/attempt';
import { showFailure } from '../../../kit/message/feedbackToast';
import { useSafeBox } from '../../service/useSafeBox';

/** Renames what lies in the open folder of the box, each in its row. */
export function useBoxNaming(folderKey: string, sendAway: ReturnType<typeof useDepartures>['sendAway']) {
  const { rename } = useSafeBox();
  const { editedId, draft, startEditing, stopEditing, resumeEditing } = useEditedName();
  const [savedId, setSavedId] = useState<string>();
  const openFolder = useRef(folderKey);
  openFolder.current = folderKey;

  const save = async (item: DiskItem, name: string) => {
    setSavedId(item.key);
    const isTaken = await sendAway([item], () =>
      attempt(() => rename.runOrThrow(item, name), translate('重命名失败')),
    );
    setSavedId(undefined);
    if (!isTaken && openFolder.current === folderKey) resumeEditing(item.key, name);
  };
  return {
    startRename: (key: string) => startEditing(key),
    naming: {
      editedId,
      savedId,
      draft,
      cancel: stopEditing,
      commit(item: DiskItem, name: string): void {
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
