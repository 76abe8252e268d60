import type { DiskItem } from '../../common/diskItem';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { withReason } from '../foundation/network/failureText';
import { showFailure, showToast, showWaiting } from '../kit/message/feedbackToast';
import type { StarOutcome } from './StarService';
import { useStar } from './useStar';

/** Marks files as favourites, or takes the mark away, and says how it went. */
export function useMarking() {
  const { setStarBatch } = useStar();
  return async (
    files: readonly DiskItem[],
    addStar: boolean,
    selectedCount = files.length,
  ): Promise<StarOutcome> => {
    const items = files.map(({ key, name, parentKey, grandParentKey }) => ({
      ppdirKey: grandParentKey,
      pdirKey: parentKey,
      fileId: key,
      filename: name,
    }));
    const stopWaiting = showWaiting();
    try {
      const outcome = (await setStarBatch.runOrThrow({ items, addStar }))!;
      (outcome.failed.length ? showFailure : showToast)(outcomeText(addStar, outcome, selectedCount));
      return outcome;
    } catch (error) {
      // Without a network nothing was sent.
      showFailure(messageOf(error));
      return { succeeded: [], failed: items.map(({ fileId }) => fileId) };
    } finally {
      stopWaiting();
    }
  };
}

function outcomeText(addStar: boolean, outcome: StarOutcome, selectedCount: number): string {
  const count = outcome.succeeded.length;
  const failed = outcome.failed.length;
  if (!count) {
    const text = addStar ? translate('收藏失败') : translate('取消收藏失败');
    return outcome.cause ? withReason(text, outcome.cause) : text;
  }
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
