import { useEffect, useEffectEvent } from 'react';
import { useStore } from 'react-redux';
import { useDiskController } from '../drive/useDiskController';
import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { createLogger } from '../foundation/log';
import { usePlatform } from '../foundation/platform/usePlatform';
import type { AppState } from '../foundation/store/appState';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { useTransfer } from '../transfer/useTransfer';
import { type CopiedItems, clipboardServiceToken } from './ClipboardService';
import { pasteToLocal } from './pasteToLocal';

const log = createLogger('clipboard');

/** Follows what is pasted in the file manager, as long as the screen is there. */
export function usePasteToLocal(): void {
  const clipboard = useService(clipboardServiceToken);
  const store = useStore<AppState>();
  const { fs } = usePlatform();
  const disk = useDiskController({ subscribeDir: false });
  const { download } = useTransfer({ subscribeTasks: false });

  const paste = useEffectEvent(async (copied: CopiedItems, folder: string) => {
    const count = copied.items.length;
    const firstName = copied.items[0]!.name;
    showToast(
      count > 1
        ? translate('开始下载 {{firstName}} 等 {{count}} 个文件(夹)', { firstName, count })
        : translate('开始下载 {{firstName}}', { firstName }),
    );
    try {
      await pasteToLocal(copied, folder, {
        store,
        listDir: async dirKey => (await disk.queryDirContent.runOrThrow(dirKey))!,
        fetchLinks: async files => (await disk.download.runOrThrow(files))!.fileList,
        ensureDir: fs.ensureDir,
        start: download.runOrThrow,
        remove: disk.remove.runOrThrow,
      });
      if (copied.action === 'cut') showToast(translate('已移动 {{count}} 个文件(夹)到本地', { count }));
    } catch (error) {
      log.error('[pasteToLocal]', error);
      showFailure(translate('下载到本地失败'));
    }
  });
  useEffect(() => clipboard.onPasteToLocal((copied, folder) => void paste(copied, folder)), [clipboard]);
}
