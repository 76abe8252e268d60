import { useEffect, useRef, useState } from 'react';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import { showToast } from '../kit/message/feedbackToast';
import { beaconMultiselect } from '../telemetry/usageBeacon';
import { useStar } from './seams';

/** Marks the selected files as favourites, or takes the mark away when all of them have it. */
export function useFavorites({ selected }: SelectedFiles): FileFeature {
  const { batchQuery, setStarBatch } = useStar();
  const [favorites, setFavorites] = useState<ReadonlySet<string>>(new Set());
  /** Raised by every change, so that an answer from before it doesn't count. */
  const changes = useRef(0);
  const isOffered = useStar.ready && selected.length > 0 && selected.every(({ isDir }) => !isDir);

  useEffect(() => {
    if (!isOffered) return;
    let isWanted = true;
    const before = changes.current;
    const files = selected.map(({ key, parentKey, name }) => ({ key, pdirKey: parentKey, filename: name }));
    batchQuery
      .run(files)
      .then(states => {
        if (!states || !isWanted || changes.current !== before) return;
        setFavorites(new Set([...states].flatMap(([key, isFavorite]) => (isFavorite ? [key] : []))));
      })
      .catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [isOffered, selected, batchQuery]);

  if (!isOffered) return { actions: {} };
  const addStar = selected.some(({ key }) => !favorites.has(key));

  const toggle = async () => {
    beaconMultiselect('favorite');
    const targets = selected.filter(({ key }) => favorites.has(key) !== addStar);
    const items = targets.map(({ key, name, parentKey, grandParentKey = '' }) => ({
      ppdirKey: grandParentKey,
      pdirKey: parentKey,
      fileId: key,
      filename: name,
    }));
    const answer = await setStarBatch.runOrThrow({ items, addStar }).catch(() => undefined);
    const succeeded = answer?.succeeded ?? [];
    if (succeeded.length) {
      changes.current += 1;
      const changed = new Set(succeeded);
      const others = [...favorites].filter(key => !changed.has(key));
      setFavorites(new Set(addStar ? [...others, ...changed] : others));
    }
    showToast(
      outcomeText(addStar, succeeded.length, answer?.failed.length ?? targets.length, selected.length),
    );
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

function outcomeText(addStar: boolean, count: number, failed: number, selectedCount: number): string {
  if (!count) return addStar ? translate('收藏失败') : translate('取消收藏失败');
  if (failed) {
    return addStar
      ? translate('已收藏 {{count}} 项，{{failed}} 项失败', { count, failed })
      : translate('已取消收藏 {{count}} 项，{{failed}} 项失败', { count, failed });
  }
  if (selectedCount === 1) return addStar ? translate('已收藏') : translate('已取消收藏');
  return addStar
    ? translate('已收藏 {{count}} 项', { count })
    : translate('已取消收藏 {{count}} 项', { count });
}
