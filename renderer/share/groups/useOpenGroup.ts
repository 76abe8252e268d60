import { useEffect, useEffectEvent, useMemo } from 'react';
import { useListRows } from '../../fileList/rows/useListRows';
import { useRefreshShortcut } from '../../foundation/page/useRefreshShortcut';
import type { ShareDirDetail } from '../records';
import { type GroupItem, toGroupItem } from './toGroupItem';
import { useShareDir } from './useShareDir';

const keyOf = ({ key }: GroupItem) => key;

/** What is listed and selected in the open folder of a group. It is listed anew whenever somebody comes back to it. */
export function useOpenGroup({ path, items: entries, hasMore }: ShareDirDetail) {
  const folderKey = path.at(-1)!.key;
  const items = useMemo(() => entries.map(toGroupItem), [entries]);
  // The service has put them in order.
  const view = useMemo(() => ({ listKey: folderKey, compare: () => 0 }), [folderKey]);
  const { rows, selection, selectedItems, clearSelection } = useListRows(items, keyOf, view);
  const { selected, reset, set } = selection;
  useEffect(() => reset(), [folderKey, reset]);
  // What others have taken out must not be selected when it comes back.
  useEffect(() => {
    if (selected.size > selectedItems.length) set(new Set(selectedItems.map(keyOf)));
  }, [selected, selectedItems, set]);

  const { refreshDetail } = useShareDir();
  const refresh = () => refreshDetail.run().catch(() => {});
  const refreshEntry = useRefreshShortcut(() => void refresh());
  // Others may have changed the group while this page or the whole window was out of sight.
  const comeBack = useEffectEvent(() => void refresh());
  useEffect(() => {
    const hear = () => comeBack();
    hear();
    window.addEventListener('focus', hear);
    return () => window.removeEventListener('focus', hear);
  }, []);

  return {
    folderKey,
    items,
    rows,
    selection: {
      ...selection,
      setAll(isSelected: boolean): void {
        if (!isSelected || !hasMore) selection.setAll(isSelected);
      },
    },
    selectedItems,
    clearSelection,
    refresh,
    refreshEntry,
  };
}
