import { useEffect, useEffectEvent, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { RowSelection } from '../fileList/rows/useRowSelection';
import { isStandIn } from './givenNames';
import type { Naming } from './useNaming';

interface OpenFolderItemOptions {
  naming: Naming;
  selection: RowSelection;
  selectedItems: readonly DiskItem[];
  enter: (folder: DiskItem) => void;
}

/**
 * Opens a folder of the list. One that isn't made yet is opened as soon as it is, unless the user has gone on to
 * something else.
 */
export function useOpenFolderItem({ naming, selection, selectedItems, enter }: OpenFolderItemOptions) {
  const [awaitedId, setAwaitedId] = useState<string>();
  const { idOf, editedId } = naming;

  const enterAwaited = useEffectEvent(() => {
    if (awaitedId === undefined) return;
    const [item, ...others] = selectedItems;
    const isWanted = item && idOf(item) === awaitedId && !others.length && editedId === undefined;
    if (isWanted && isStandIn(item)) return;
    setAwaitedId(undefined);
    if (isWanted) enter(item);
  });
  useEffect(() => enterAwaited(), [awaitedId, selectedItems, editedId]);

  return (folder: DiskItem) => {
    if (!isStandIn(folder)) {
      enter(folder);
      return;
    }
    selection.offer(folder.key);
    setAwaitedId(folder.key);
  };
}
