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
import { useRowSelection } from '../fileList/rows/useRowSelection';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';
import { toRecycleRows } from './recycleRows';

export type RecycleBin = ReturnType<typeof useRecycleBin>;

/** The recycle bin on screen: its rows, which of them are selected, and what can be done with them. */
export function useRecycleBin() {
  const { loadList, refresh, loadMore, loadAll, restore, remove, clearAll } = useRecycle();
  const items = useRecycleItems();
  const isFinished = useRecycleFinished();
  const [isRestoring, setRestoring] = useState(false);
  /** What has to be confirmed before it is done. */
  const [question, setQuestion] = useState<'remove' | 'clear'>();

  const rows = useMemo(() => toRecycleRows(items), [items]);
  const rowIds = useMemo(() => ({ count: rows.length, idAt: (index: number) => rows[index]!.id }), [rows]);
  const selection = useRowSelection(rowIds);
  const selected = useRef(selection.selected);
  selected.current = selection.selected;
  // What has no key can be seen, but the service can't be told of it.
  const selectedItems = items.filter(({ key }) => key && selection.selected.has(key));

  const load = useEffectEvent(() => void loadList.run());
  useEffect(() => load(), []);

  /** Answers the question, and does what it was about. */
  const change = async (action: () => Promise<unknown>, done: string | (() => string), failed: string) => {
    setQuestion(undefined);
    if (!(await attempt(action, reason => reason || failed))) return;
    showToast(typeof done === 'string' ? done : done());
    selection.clear();
  };

  return {
    rows,
    rowIds,
    selection,
    selectedCount: rows.filter(({ id }) => selection.selected.has(id)).length,
    isLoading: useRecycleLoading(),
    isInitialized: useRecycleInitialized(),
    isFinished,
    error: useRecycleError(),
    isRestoring,
    question,
    setQuestion,
    refresh: () => void refresh.run(),
    loadMore: () => void loadMore.run(),
    async selectAll(isSelected: boolean): Promise<void> {
      selection.setAll(isSelected);
      if (!isSelected || isFinished) return;
      try {
        const all = await loadAll.runOrThrow();
        // The user may have let go of some meanwhile.
        if (selected.current.size < rows.length) return;
        selection.set(new Set(all?.map(({ key }) => key).filter(Boolean)));
      } catch {
        showToast(translate('加载全部失败，已选中当前已加载项'));
      }
    },
    async restore(): Promise<void> {
      if (!selectedItems.length) return;
      setRestoring(true);
      let strays: RecycleItem[] = [];
      await change(
        async () => {
          strays = (await restore.runOrThrow(selectedItems)) ?? [];
        },
        () => restoredText(strays),
        translate('还原失败'),
      );
      setRestoring(false);
    },
    async remove(): Promise<void> {
      if (!selectedItems.length) return setQuestion(undefined);
      await change(() => remove.runOrThrow(selectedItems), translate('已永久删除'), translate('删除失败'));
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
