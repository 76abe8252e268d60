import { useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { DiskController } from '../drive/useDiskController';
import { validateFileName } from '../drive/validateFileName';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';

/** Gives an item of the open folder another name, which is edited in its row. */
export function useRename(disk: DiskController, items: readonly DiskItem[]) {
  const [key, setKey] = useState<string>();
  const draft = useRef<string>(undefined);

  const rename = async (renamed: DiskItem, name: string) => {
    const problem = validateFileName(name);
    if (problem) showToast(problem);
    else if (name === renamed.name) return;
    else if (items.some(other => other.key !== renamed.key && other.name === name)) {
      showToast(translate('该目录下已存在同名文件或文件夹'));
    } else {
      await attempt(
        () => disk.rename.runOrThrow(renamed, name),
        reason => reason || translate('重命名失败'),
      );
    }
  };

  return {
    key,
    draft,
    start(key: string): void {
      draft.current = undefined;
      setKey(key);
    },
    cancel: () => setKey(undefined),
    commit(name: string): void {
      const item = items.find(item => item.key === key);
      setKey(undefined);
      if (item) void rename(item, name.trim());
    },
  };
}
