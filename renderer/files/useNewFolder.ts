import { useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { DirPathEntry } from '../drive/records';
import type { DiskController } from '../drive/useDiskController';
import { validateFileName } from '../drive/validateFileName';
import { localDate } from '../foundation/helpers/localDate';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';

/** A name that nobody has given before, for when the wanted one is taken. */
function generatedName(): string {
  const now = Date.now();
  const date = localDate(now).replaceAll('-', '');
  return translate('新建文件夹{{date}}{{ts}}', { date, ts: String(now).slice(-9) });
}

export interface NewFolderRow {
  /** Once it is typed. */
  name?: string;
}

/** Makes a folder in the open one. Until it is there, a row for it stands first in the list. */
export function useNewFolder(
  disk: DiskController,
  path: readonly DirPathEntry[],
  items: readonly DiskItem[],
) {
  const [row, setRow] = useState<NewFolderRow>();
  const draft = useRef<string>(undefined);

  const create = async (typed: string) => {
    const problem = validateFileName(typed);
    const isTaken = (name: string) => items.some(item => item.isDir && item.name === name);
    const name = isTaken(typed) ? generatedName() : typed;
    const parent = path.at(-1);
    if (problem || isTaken(name)) showToast(problem || translate('该目录下已存在同名文件夹'));
    else if (parent) {
      await attempt(
        () => disk.createFolder.runOrThrow(parent.key, name, path.at(-2)?.key),
        reason => translate('{{what}}：{{reason}}', { what: translate('新建文件夹失败'), reason }),
      );
    }
  };

  return {
    row,
    draft,
    start(): void {
      if (row && row.name === undefined) return;
      draft.current = undefined;
      setRow({});
    },
    cancel: () => setRow(undefined),
    async commit(typed: string): Promise<void> {
      const named = { name: typed.trim() };
      setRow(named);
      await create(named.name);
      // Another one may be getting its name by now.
      setRow(shown => (shown === named ? undefined : shown));
    },
  };
}
