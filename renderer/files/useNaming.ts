import { useMemo, useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { localDate } from '../../common/localTime';
import type { DirPathEntry } from '../drive/records';
import type { DiskController } from '../drive/useDiskController';
import { validateFileName } from '../drive/validateFileName';
import { useEditedName } from '../fileList/rows/useEditedName';
import { translate } from '../foundation/i18n/i18n';
import { attempt, failed } from '../kit/message/attempt';
import { showFailure } from '../kit/message/feedbackToast';
import { beaconFileManage } from '../telemetry/usageBeacon';
import { isStandIn, type NewFolder, newStandIn, withGivenNames } from './givenNames';

interface NamingOptions {
  disk: DiskController;
  path: readonly DirPathEntry[];
  /** Tells the list on screen from all others. */
  place: string;
  /** What is on screen. */
  listed: readonly DiskItem[];
  /** A new folder has got its name. */
  onNewFolder: (rowId: string) => void;
  /** The service has taken a new name, or refused it. */
  onAnswer: (item: DiskItem, name: string, isTaken: boolean) => void;
}

/** A name that nobody has given before, for when the wanted one is taken. */
function generatedName(): string {
  const now = Date.now();
  const date = localDate(now).replaceAll('-', '');
  return translate('新建文件夹{{date}}{{ts}}', { date, ts: String(now).slice(-9) });
}

export type Naming = ReturnType<typeof useNaming>;

/** Makes folders in the open one and renames what lies there. Names are edited in their rows, and show at once. */
export function useNaming({ disk, path, place, listed, onNewFolder, onAnswer }: NamingOptions) {
  const { editedId, draft, startEditing, stopEditing, resumeEditing } = useEditedName();
  /** The row whose new name the service is busy with. */
  const [savedId, setSavedId] = useState<string>();
  const [newFolders, setNewFolders] = useState<readonly NewFolder[]>([]);
  const [newNames, setNewNames] = useState<ReadonlyMap<string, string>>(new Map());
  /** By the keys of their stand-ins. */
  const made = useRef(new Map<string, DiskItem>());
  /** A name may be free only after the change before. */
  const lastChange = useRef(Promise.resolve());
  const inTurn = (id: string, change: () => Promise<void>) => {
    setSavedId(id);
    lastChange.current = lastChange.current.then(change).then(() => {
      setSavedId(saved => (saved === id ? undefined : saved));
    });
  };

  const now = useRef({ place, newNames });
  now.current = { place, newNames };
  const reopen = (id: string, typed: string) => now.current.place === place && resumeEditing(id, typed);

  const dir = path.at(-1);
  const { items, idOf } = useMemo(() => {
    const here = newFolders.filter(({ standIn }) => standIn.parentKey === dir?.key);
    return withGivenNames(listed, here, newNames);
  }, [listed, newFolders, newNames, dir?.key]);

  const changeFolder = (standIn: DiskItem, change: (folder: NewFolder) => NewFolder[]) =>
    setNewFolders(folders =>
      folders.flatMap(folder => (folder.standIn.key === standIn.key ? change(folder) : [folder])),
    );

  /** Why an item can't have this name; empty when it can. */
  const problemOf = (item: DiskItem, name: string): string => {
    const problem = validateFileName(name);
    if (problem) return problem;
    const isOther = (other: DiskItem) => other.name === name && idOf(other) !== idOf(item);
    if (!item.name)
      return items.some(other => isOther(other) && other.isDir) ? translate('该目录下已存在同名文件夹') : '';
    return items.some(other => isOther(other) && other.parentKey === item.parentKey)
      ? translate('该目录下已存在同名文件或文件夹')
      : '';
  };

  const create = (standIn: DiskItem, name: string, typed: string) => {
    changeFolder(standIn, () => [{ standIn: { ...standIn, name } }]);
    onNewFolder(standIn.key);
    inTurn(standIn.key, async () => {
      const isMade = await attempt(
        async () => {
          const folder = (await disk.createFolder.runOrThrow(standIn.parentKey, name, path.at(-2)?.key))!;
          made.current.set(standIn.key, folder);
          changeFolder(standIn, named => [{ ...named, key: folder.key }]);
        },
        failed(translate('新建文件夹失败')),
      );
      if (isMade) return;
      const isOpen = reopen(standIn.key, now.current.newNames.get(standIn.key) ?? typed);
      changeFolder(standIn, () => (isOpen ? [{ standIn }] : []));
    });
  };

  const rename = (item: DiskItem, name: string) => {
    const id = idOf(item);
    setNewNames(names => new Map(names).set(id, name));
    inTurn(id, async () => {
      const real = made.current.get(item.key) ?? item;
      if (!isStandIn(real)) {
        beaconFileManage('rename');
        const isTaken = await attempt(() => disk.rename.runOrThrow(real, name), translate('重命名失败'));
        onAnswer(real, name, isTaken);
        if (!isTaken && now.current.newNames.get(id) === name) reopen(id, name);
      }
      // It may have got yet another name.
      setNewNames(names => new Map([...names].filter(entry => entry[0] !== id || entry[1] !== name)));
    });
  };

  const isNew = newFolders.some(({ standIn }) => standIn.key === editedId && !standIn.name);
  return {
    items,
    idOf,
    editedId,
    savedId,
    label: isNew ? translate('新建文件夹') : undefined,
    draft,
    startFolder(): void {
      if (!dir || newFolders.some(({ standIn }) => !standIn.name)) return;
      const standIn = newStandIn(dir.key);
      setNewFolders(folders => [...folders, { standIn }]);
      startEditing(standIn.key);
    },
    startRename: startEditing,
    cancel(): void {
      stopEditing();
      setNewFolders(folders => folders.filter(({ standIn }) => standIn.name));
    },
    commit(item: DiskItem, name: string): void {
      const problem = name === item.name ? '' : problemOf(item, name);
      // Nobody has chosen the name that is there from the start.
      const isUntouched = !item.name && name === translate('新建文件夹');
      if (problem && !isUntouched) {
        showFailure(problem);
        return;
      }
      stopEditing();
      if (!item.name) create(item, problem ? generatedName() : name, name);
      else if (name !== item.name) rename(item, name);
    },
  };
}
