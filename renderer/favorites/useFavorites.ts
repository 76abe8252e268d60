import { useEffect, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import { beaconMultiselect } from '../telemetry/usageBeacon';
import { useMarking } from './useMarking';
import { useStar } from './useStar';

/** In milliseconds. Keys may go through a list row by row, and only the last one matters. */
const restBeforeAsking = 100;

/** Marks the selected files as favourites, or takes the mark away when all of them have it. */
export function useFavorites({ selected, hasFavorites }: SelectedFiles): FileFeature {
  const mark = useMarking();
  const isOffered = hasFavorites === true && selected.length > 0 && selected.every(({ isDir }) => !isDir);
  const { favorites, noteChange } = useKnownFavorites(isOffered ? selected : none);

  if (!isOffered) return { actions: {} };
  const addStar = selected.some(({ key }) => !favorites.has(key));
  const toggle = async () => {
    beaconMultiselect('favorite');
    const targets = selected.filter(({ key }) => favorites.has(key) !== addStar);
    const { succeeded } = await mark(targets, addStar, selected.length);
    noteChange(succeeded, addStar);
  };
  return {
    actions: {
      favorite: {
        label: addStar ? translate('收藏') : translate('取消收藏'),
        icon: addStar ? 'star' : 'star-filled',
        onClick: () => void toggle(),
      },
    },
  };
}

const none: DiskItem[] = [];

/** Which of the files are favourites, as far as the service has told it. */
function useKnownFavorites(files: readonly DiskItem[]) {
  const { batchQuery } = useStar();
  const [favorites, setFavorites] = useState<ReadonlySet<string>>(new Set());
  /** Raised by every change: an answer from before it doesn't count, and what failed may have been done. */
  const [changes, setChanges] = useState(0);
  const { run } = batchQuery;

  useEffect(() => {
    if (!files.length) return;
    const stop = new AbortController();
    const ask = async () => {
      const items = files.map(({ key, parentKey, name }) => ({ key, pdirKey: parentKey, filename: name }));
      const states = await run(items, stop.signal).catch(() => undefined);
      if (!states || stop.signal.aborted) return;
      setFavorites(new Set([...states].flatMap(([key, isFavorite]) => (isFavorite ? [key] : []))));
    };
    const timer = setTimeout(ask, restBeforeAsking);
    return () => {
      clearTimeout(timer);
      stop.abort();
    };
  }, [files, changes, run]);

  return {
    favorites,
    noteChange(keys: readonly string[], isFavorite: boolean): void {
      setFavorites(known => {
        const next = new Set(known);
        for (const key of keys) {
          if (isFavorite) next.add(key);
          else next.delete(key);
        }
        return next;
      });
      setChanges(count => count + 1);
    },
  };
}
