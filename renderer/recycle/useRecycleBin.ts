import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { RecycleItem } from '../drive/records';
import {
  useRecycle,
  useRecycleError,
  useRecycleFinished,
  useRecycleInitialized,
  useRecycleItems,
  useRecycleLoading,
} from '../drive/useRecycle';
import { useListRows } from '../fileList/rows/useListRows';
import { translate } from '../foundation/i18n/i18n';
import { useRetries } from '../foundation/network/useRetries';
import { useIsActivePage } from '../foundation/page/activePage';
import { attempt } from '../kit/message/attempt';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { recycleIdOf, recycleView } from './recycleRows';

export type RecycleBin = ReturnType<typeof useRecycleBin>;

/** The recycle bin on screen: its rows, which of them are selected, and what can be done with them. */
export function useRecycleBin() {
  const { follow, loadList, refreshInBackground, refresh, loadMore, loadAll, restore, remove, clearAll } =
    useRecycle();
  const items = useRecycleItems();
  const isFinished = useRecycleFinished();
  const [isRestoring, setRestoring] = useState(false);
  /** What has to be confirmed before it is done. */
  const [question, setQuestion] = useState<'remove' | 'clear'>();

  // The days that are left are counted from the same moment for a while, or each page would put all rows in order anew.
  const nowSec = Math.floor(Date.now() / 60_000) * 60;
  const view = useMemo(() => recycleView(nowSec), [nowSec]);
  const { rows, selection, selectedItems, clearSelection } = useListRows(items, recycleIdOf, view);
  const selected = useRef(selection.selected);
  selected.current = selection.selected;
  // What has no key can be seen, but the service can't be told of it.
  const changeable = selectedItems.filter(({ key }) => key);

  const load = useEffectEvent(() => void loadList.run());
  useEffect(() => load(), []);
  useEffect(() => follow(), [follow]);

  /** Answers the question, and does what it was about. */
  const change = async (action: () => Promise<unknown>, done: string | (() => string), failed: string) => {
    setQuestion(undefined);
    if (!(await attempt(action, failed))) return;
    showToast(typeof done === 'string' ? done : done());
    clearSelection();
  };

  /** Also those that aren't listed yet. */
  const setAll = async (isSelected: boolean): Promise<void> => {
    selection.setAll(isSelected);
    if (!isSelected || isFinished) return;
    try {
      const all = await loadAll.runOrThrow();
      // The user may have let go of some meanwhile.
      if (selected.current.size < rows.count) return;
      selection.set(new Set(all?.map(({ key }) => key).filter(Boolean)));
    } catch {
      showFailure(translate('加载全部失败，已选中当前已加载项'));
    }
  };

  const isLoading = useRecycleLoading();
  const isInitialized = useRecycleInitialized();
  const error = useRecycleError();
  const state = isLoading ? 'other' : error === undefined ? 'done' : 'failed';
  useRetries(useIsActivePage() ? state : 'other', isInitialized ? loadMore.run : refresh.run);

  return {
    rows,
    nowSec,
    selection: { ...selection, setAll },
    selectedCount: selectedItems.length,
    isLoading,
    isInitialized,
    isFinished,
    error,
    isRestoring,
    question,
    askToRemove: () => setQuestion('remove'),
    askToClear(): void {
      setQuestion('clear');
      // The list may be old, and what was deleted after it was read would stay.
      refreshInBackground();
    },
    dropQuestion: () => setQuestion(undefined),
    refresh: () => void refresh.run(),
    loadMore: () => void loadMore.run(),
    async restore(): Promise<void> {
      if (!changeable.length) return;
      setRestoring(true);
      let strays: RecycleItem[] = [];
      await change(
        async () => {
          strays = (await restore.runOrThrow(changeable)) ?? [];
        },
        () => restoredText(strays),
        translate('还原失败'),
      );
      setRestoring(false);
    },
    async remove(): Promise<void> {
      if (!changeable.length) return setQuestion(undefined);
      await change(() => remove.runOrThrow(changeable), translate('已永久删除'), translate('删除失败'));
    },
    clearAll: () => change(() => clearAll.runOrThrow(), translate('已清空回收站'), translate('清空失败')),
  };
}

/** Says where those went whose folder is gone. */
const restoredText = ([first, ...others]: RecycleItem[]) =>
  !first
    ? translate('还原成功')
    : others.length
      ? translate('还原成功。{{count}} 项的原文件夹已不存在，已放入“全部”', { count: others.length + 1 })
      : translate('还原成功。原文件夹已不存在，“{{name}}”已放入“全部”', { name: first.name });
