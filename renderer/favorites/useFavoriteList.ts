import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { GatheredList } from '../drive/SelectedFiles';
import type { ListFailure } from '../fileList/controls/ListContent';
import { libraryServiceToken } from '../files/library/LibraryService';
import { libraryFileToDiskItem } from '../files/library/toLibraryFile';
import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { failureText } from '../foundation/network/failureText';
import { useRetries } from '../foundation/network/useRetries';
import { useIsActivePage } from '../foundation/page/activePage';

export interface Favorite extends DiskItem {
  /** When it became one. */
  starTime: number;
}

/** The latest favourites. */
export function useFavoriteList() {
  const library = useService(libraryServiceToken);
  const [items, setItems] = useState<readonly Favorite[]>([]);
  /** There are no older ones. */
  const [isWhole, setWhole] = useState(true);
  const [isLoading, setLoading] = useState(true);
  const [failure, setFailure] = useState<ListFailure>();
  const turn = useRef(0);
  /** Changes may end long after the drawing in which they began. */
  const newest = useRef({ isLoading, isWhole });
  newest.current = { isLoading, isWhole };

  const load = async () => {
    const mine = ++turn.current;
    setLoading(true);
    try {
      const { items, finished } = await library.listFavorites();
      if (mine !== turn.current) return;
      setWhole(finished);
      setItems(items.map(file => ({ ...libraryFileToDiskItem(file), starTime: file.starTime ?? 0 })));
      setFailure(undefined);
    } catch (error) {
      if (mine !== turn.current) return;
      const reason = error instanceof Error && error.cause ? failureText(error.cause) : undefined;
      setFailure({ message: translate('收藏夹加载失败'), reason });
    }
    setLoading(false);
  };
  const start = useEffectEvent(() => void load());
  useEffect(() => {
    start();
    return () => {
      turn.current += 1;
    };
  }, []);

  const state = isLoading ? 'other' : failure ? 'failed' : 'done';
  useRetries(useIsActivePage() ? state : 'other', load);

  const change = (changed: readonly DiskItem[], to: (item: Favorite) => Favorite[]) => {
    const keys = new Set(changed.map(({ key }) => key));
    setItems(items => items.flatMap(item => (keys.has(item.key) ? to(item) : [item])));
    // What is on its way may be from before. And where files have left, older ones move up.
    const { isLoading, isWhole } = newest.current;
    if (isLoading || !isWhole) void load();
  };
  const gathered: GatheredList = {
    removed: items => change(items, () => []),
    moved: (items, parentKey) => change(items, item => [{ ...item, parentKey, grandParentKey: undefined }]),
    renamed: (item, name) => change([item], old => [{ ...old, name }]),
  };

  return { items, isLoading, failure, load, gathered };
}
