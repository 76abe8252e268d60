import { useEffect, useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import type { DirPathEntry } from '../../drive/records';
import type { ListFailure } from '../../fileList/controls/ListContent';
import { translate } from '../../foundation/i18n/i18n';
import { failureText } from '../../foundation/network/failureText';
import { useShareDir } from './useShareDir';

interface ListedFolder {
  items: readonly DiskItem[];
  isLoading: boolean;
  failure?: ListFailure;
}

const unread: ListedFolder = { items: [], isLoading: true };

/** A way through the folders of the drive, from the main folder on. */
export function useDriveWalk(mainDirKey: string) {
  const { listHarbelDir } = useShareDir();
  const [path, setPath] = useState<DirPathEntry[]>([{ key: mainDirKey, name: translate('全部') }]);
  const [folder, setFolder] = useState(unread);
  const [attempts, setAttempts] = useState(0);
  const dirKey = path.at(-1)!.key;

  useEffect(() => {
    let isCurrent = true;
    const read = async () => {
      try {
        for await (const { items, hasMore } of listHarbelDir(dirKey)) {
          if (!isCurrent) return;
          setFolder({ items, isLoading: hasMore });
        }
      } catch (cause) {
        const failure = { message: translate('目录打开失败'), reason: failureText(cause), isPartial: true };
        if (isCurrent) setFolder(({ items }) => ({ items, isLoading: false, failure }));
      }
    };
    setFolder(unread);
    // The main folder isn't known before the account is.
    if (dirKey) void read();
    return () => {
      isCurrent = false;
    };
  }, [dirKey, attempts, listHarbelDir]);

  return {
    ...folder,
    path,
    enter: ({ key, name }: DirPathEntry) => setPath([...path, { key, name }]),
    jumpTo: (index: number) => setPath(path.slice(0, index + 1)),
    retry: () => setAttempts(attempts + 1),
  };
}
