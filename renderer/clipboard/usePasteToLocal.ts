import { useEffect, useEffectEvent } from 'react';
import { useStore } from 'react-redux';
import { signalAfter } from '../../common/limit';
import { useDiskController } from '../drive/useDiskController';
import { useService } from '../foundation/container/useService';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { createLogger } from '../foundation/log';
import { usePlatform } from '../foundation/platform/usePlatform';
import type { AppState } from '../foundation/store/appState';
import { attempt, failed } from '../kit/message/attempt';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { notificationServiceToken } from '../notification/NotificationService';
import { transferServiceToken } from '../transfer/service/TransferService';
import { useTransfer } from '../transfer/useTransfer';
import { type CopiedItems, clipboardServiceToken } from './ClipboardService';
import { handToFileManager } from './handToFileManager';
import { KeptInDriveError, type LocalPasteNeeds, pasteToLocal } from './pasteToLocal';

const log = createLogger('clipboard');

const notRemoved = (reason: string) => failed(translate('已下载到本地，但未能从云端删除'))(reason);

/** Follows what is pasted in the file manager. */
export function usePasteToLocal(): void {
  const clipboard = useService(clipboardServiceToken);
  const store = useStore<AppState>();
  const { clipboard: bridge, fs } = usePlatform();
  const transfers = useService(transferServiceToken);
  const notifications = useService(notificationServiceToken);
  const disk = useDiskController({ subscribeDir: false });
  const { download } = useTransfer({ subscribeTasks: false });

  const paste = useEffectEvent(async (copied: CopiedItems, folder: string, patienceMs?: number) => {
    const count = copied.items.length;
    const firstName = copied.items[0]!.name;
    showToast(
      count > 1
        ? translate('开始下载 {{firstName}} 等 {{count}} 个文件(夹)', { firstName, count })
        : translate('开始下载 {{firstName}}', { firstName }),
    );
    const limit = patienceMs === undefined ? undefined : signalAfter(patienceMs);
    try {
      const needs: LocalPasteNeeds = {
        store,
        listDir: async dirKey => (await disk.queryDirContent.runOrThrow(dirKey))!,
        fetchLinks: async files => (await disk.download.runOrThrow(files))!.fileList,
        ensureDir: fs.ensureDir,
        start: download.runOrThrow,
        async remove(items) {
          const isDone = await attempt(() => disk.remove.runOrThrow(items), notRemoved);
          if (isDone) showToast(translate('已移动 {{count}} 个文件(夹)到本地', { count }));
        },
      };
      if (limit)
        await handToFileManager(copied, folder, limit, {
          ...needs,
          start: input => transfers.addQuietDownload(input),
          handOver: bridge.nativeHandOver,
          forget: taskId => transfers.removeTask(taskId, 'download'),
        });
      else await pasteToLocal(copied, folder, needs);
    } catch (error) {
      log.error('[pasteToLocal]', error);
      let text = translate('下载到本地失败');
      if (error === limit?.reason) text = translate('下载耗时较长，请改用「下载」保存到本地');
      if (error instanceof KeptInDriveError)
        text = error.cause
          ? notRemoved(messageOf(error.cause))
          : translate('已下载到本地。云端内容有更新，因此仍保留在云端');
      // Whoever waits in the file manager may not see this window.
      if (limit) void notifications.notifyOther(text);
      else showFailure(text);
    }
  });
  useEffect(() => clipboard.onPasteToLocal((...pasted) => void paste(...pasted)), [clipboard]);
}
