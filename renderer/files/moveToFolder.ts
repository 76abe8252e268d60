import type { DiskItem } from '../../common/diskItem';
import { groupBy } from '../drive/services/batches';
import type { DiskController } from '../drive/useDiskController';
import { messageOf, NetworkOfflineError } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { showFailure, showToast } from '../kit/message/feedbackToast';

/**
 * Moves files and folders, which may lie in several folders, and says how it went. What comes from one folder fails
 * together. Answers what has been moved.
 */
export async function moveToFolder(
  { move }: Pick<DiskController, 'move'>,
  items: readonly DiskItem[],
  dirKey: string,
): Promise<DiskItem[]> {
  const moved: DiskItem[] = [];
  let reason: string | undefined;
  for (const [source, group] of groupBy(items, item => item.parentKey)) {
    try {
      await move.runOrThrow(group, source, dirKey);
      moved.push(...group);
    } catch (error) {
      reason ??= messageOf(error);
      if (error instanceof NetworkOfflineError) break;
    }
  }
  const failed = items.length - moved.length;
  (failed ? showFailure : showToast)(outcomeText(moved.length, failed, reason));
  return moved;
}

function outcomeText(movedCount: number, failed: number, reason: string | undefined): string {
  if (!failed) return translate('已移动 {{itemsCount}} 项', { itemsCount: movedCount });
  if (movedCount) return translate('已移动 {{movedCount}} 项，{{failed}} 项失败', { movedCount, failed });
  return reason ? translate('移动失败：{{message}}', { message: reason }) : translate('移动失败');
}
