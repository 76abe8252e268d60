import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { DiskItem } from '../../../../common/diskItem';
import { isGone } from '../../../drive/api/isGone';
import type { DirPathEntry } from '../../../drive/records';
import { itemComparison, type SortSpec } from '../../../fileList/kinds/itemOrder';
import { useListRows } from '../../../fileList/rows/useListRows';
import { translate } from '../../../foundation/i18n/i18n';
import { failureText } from '../../../foundation/network/failureText';
import { useRetries } from '../../../foundation/network/useRetries';
import {
  useSafeBoxCurrentDirKey,
  useSafeBoxDirKey,
  useSafeBoxFinished,
  useSafeBoxItems,
  useSafeBoxLoading,
  useSafeBoxPdirKey,
} from '../../safeBoxState';
import { useSafeBox } from '../../service/useSafeBox';

export type OpenBoxFolder = ReturnType<typeof useOpenBoxFolder>;

const noItems: DiskItem[] = [];
const keyOf = ({ key }: DiskItem) => key;

/**
 * The folder of the box that is listed, and the way there. Whatever is done in it goes where the rows on the screen lie,
 * also while another folder is on its way. Each visit begins at the top.
 */
export function useOpenBoxFolder(sort: SortSpec) {
  const { loadDir, loadMore } = useSafeBox();
  const rootKey = useSafeBoxDirKey();
  const rootPdirKey = useSafeBoxPdirKey();
  const listedKey = useSafeBoxCurrentDirKey();
  const listed = useSafeBoxItems();
  const isFinished = useSafeBoxFinished();
  const isLoading = useSafeBoxLoading();
  /** Of each folder that was entered, by its key. */
  const paths = useRef(new Map<string, readonly DirPathEntry[]>()).current;
  const [openingKey, setOpeningKey] = useState<string | undefined>(rootKey);
  /** The key is of the folder that is tried next. */
  const [failure, setFailure] = useState<{ key: string; reason: string }>();
  const [moreError, setMoreError] = useState<string>();

  const path = useMemo(
    () => [{ key: rootKey, name: translate('保险箱') }, ...(paths.get(listedKey) ?? [])],
    [paths, rootKey, listedKey],
  );
  const isOnWay = openingKey !== undefined && openingKey !== listedKey;
  const hasRows = path.at(-1)!.key === listedKey && !isOnWay;
  const items = hasRows ? listed : noItems;

  const view = useMemo(() => ({ listKey: listedKey, compare: itemComparison(sort) }), [listedKey, sort]);
  const { rows, selection, selectedItems, clearSelection } = useListRows(items, keyOf, view);
  const { reset } = selection;
  useEffect(() => reset(), [listedKey, reset]);

  const above = (key: string) => paths.get(key)?.at(-2)?.key ?? rootKey;
  const turn = useRef(0);
  const open = async (key: string) => {
    const mine = ++turn.current;
    setOpeningKey(key);
    setMoreError(undefined);
    const failed = await loadDir.runOrThrow(key).then(
      () => undefined,
      // Where somebody has deleted a folder, the way leads back to the one that held it.
      error => ({ key: isGone(error) ? above(key) : key, reason: failureText(error) }),
    );
    // Another one may have been opened since.
    if (mine !== turn.current) return;
    setFailure(failed);
    setOpeningKey(undefined);
  };
  const openTop = useEffectEvent(() => void open(rootKey));
  useEffect(() => openTop(), []);
  /** Does again what has failed. */
  const retry = () => open(failure?.key ?? path.at(-1)!.key);
  // By itself only where there is nothing else to look at.
  const state = failure && !items.length ? 'failed' : 'done';
  useRetries(openingKey === undefined ? state : 'other', retry);

  return {
    path,
    /** Where files are put, and the folder above. */
    place: { pdirKey: path.at(-1)!.key, ppdirKey: path.at(-2)?.key ?? rootPdirKey },
    rows,
    selection,
    selectedItems,
    clearSelection,
    isLoading: openingKey !== undefined,
    failure,
    hasMore: hasRows && !isFinished,
    isLoadingMore: isLoading,
    moreError,
    async loadMore(): Promise<void> {
      setMoreError(undefined);
      await loadMore.runOrThrow().catch(error => setMoreError(failureText(error)));
    },
    enter({ key, name }: DiskItem): void {
      paths.set(key, [...path.slice(1), { key, name }]);
      void open(key);
    },
    jumpTo(index: number): void {
      if (index < path.length - 1) void open(path[index]!.key);
    },
    refresh: () => open(path.at(-1)!.key),
    retry,
  };
}
