import { useMemo, useSyncExternalStore } from 'react';
import type { DirPathEntry } from '../drive/records';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { useDiskController } from '../drive/useDiskController';
import type { FileFeature } from '../fileList/fileMenus';
import { useService } from '../foundation/container/useService';
import { RequestProtocolError } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showFailure, showFeedbackToast, showToast } from '../kit/message/feedbackToast';
import { beaconFileManage } from '../telemetry/usageBeacon';
import { type CopiedItems, clipboardServiceToken } from './ClipboardService';
import { usePasteLocalFiles } from './usePasteLocalFiles';

const nameTaken = 1051;

/** The service's own words for it don't say where the name is taken. */
function explainTakenName(error: unknown): never {
  const isTaken = error instanceof RequestProtocolError && error.ret === nameTaken;
  throw isTaken ? new Error(translate('目标位置已存在同名文件/文件夹')) : error;
}

/** Copies, cuts and pastes files of the drive, and takes those that were copied on this machine. */
export function useClipboard({ selected, path, gathered, clearSelection }: SelectedFiles): FileFeature {
  const clipboard = useService(clipboardServiceToken);
  const { copied, hasLocalFiles } = useSyncExternalStore(clipboard.follow, clipboard.getState);
  const disk = useDiskController({ subscribeDir: false });
  const pasteLocalFiles = usePasteLocalFiles();
  const cutKeys = useMemo(
    () => new Set(copied?.action === 'cut' ? copied.items.map(({ key }) => key) : []),
    [copied],
  );
  const dir = path?.at(-1);
  if (!path || !dir || gathered) return { actions: {} };

  const pasteItems = async () => {
    // A cut that can't be pasted here may still be pasted elsewhere.
    const problem = whyNotHere(clipboard.getState().copied, path);
    if (problem) showFailure(problem);
    const pasted = problem ? undefined : clipboard.pasteInApp();
    if (!pasted) return;
    const { action, items, sourceDirKey } = pasted;
    showFeedbackToast(translate('正在粘贴…'), true);
    const isDone = await attempt(
      () =>
        disk[action === 'cut' ? 'move' : 'copy']
          .runOrThrow(items, sourceDirKey, dir.key)
          .catch(explainTakenName),
      translate('粘贴失败'),
    );
    if (!isDone) return;
    const pasteItemsCount = items.length;
    if (action === 'cut') {
      beaconFileManage('move');
      showToast(translate('已移动 {{pasteItemsCount}} 项', { pasteItemsCount }));
    } else showToast(translate('已粘贴 {{pasteItemsCount}} 项', { pasteItemsCount }));
    clearSelection();
  };
  const paste = () =>
    void attempt(async () => {
      const localFiles = await clipboard.getLocalFilePaths();
      await (localFiles ? pasteLocalFiles(localFiles, path) : pasteItems());
    });

  const itemsCount = selected.length;
  return {
    actions: {
      copy: {
        label: translate('复制'),
        icon: 'copy',
        extra: 'Ctrl+C',
        onClick() {
          beaconFileManage('copy');
          void clipboard.copy(selected, dir.key);
          showToast(translate('已复制 {{itemsCount}} 项到剪贴板', { itemsCount }));
        },
      },
      cut: {
        label: translate('剪切'),
        icon: 'cut',
        extra: 'Ctrl+X',
        onClick() {
          beaconFileManage('cut');
          void clipboard.cut(selected, dir.key);
          showToast(translate('已剪切 {{itemsCount}} 项到剪贴板', { itemsCount }));
        },
      },
      // Where the items come from, only local files can be pasted.
      paste:
        copied?.sourceDirKey === dir.key && !hasLocalFiles
          ? undefined
          : {
              label: translate('粘贴'),
              icon: 'clipboard',
              extra: 'Ctrl+V',
              disabled: !copied && !hasLocalFiles,
              onClick: paste,
            },
    },
    paste,
    cutKeys,
  };
}

function whyNotHere(copied: CopiedItems | undefined, path: readonly DirPathEntry[]): string | undefined {
  if (copied?.sourceDirKey === path.at(-1)?.key) return translate('目标目录与源目录相同');
  const isWithin = copied?.items.some(({ isDir, key }) => isDir && path.some(folder => folder.key === key));
  return isWithin ? translate('目标文件是源文件的子文件夹，无法进行粘贴') : undefined;
}
