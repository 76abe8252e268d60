import type { DiskItem } from '../../common/diskItem';
import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { action, methods, useActions, useWithData } from '../foundation/network/useActions';
import { useAppSelector } from '../foundation/store/appState';
import { showFeedbackToast, showProgressToast } from '../kit/message/feedbackToast';
import type { DirPathEntry } from './records';
import {
  type DiskDownloadService,
  type DownloadItem,
  diskDownloadServiceToken,
} from './services/DiskDownloadService';
import { type DiskService, diskServiceToken } from './services/DiskService';

/** Fewer items are done before anybody could read a number. */
const countedFrom = 11;

/** What this machine holds of a folder can be seen all the same. */
const withoutNetwork = { skipNetworkCheck: true };

export type DiskController = ReturnType<typeof useDiskController>;

/**
 * The drive as screens browse and change it. Each action is {state, run, runOrThrow}. A screen that doesn't show the
 * open folder passes `subscribeDir` false and isn't drawn again when the listing changes.
 */
export function useDiskController({ subscribeDir = true }: { subscribeDir?: boolean } = {}) {
  const disk = useService(diskServiceToken);
  const downloads = useService(diskDownloadServiceToken);

  const snapshot = useAppSelector(state => (subscribeDir ? state.disk.current : null));
  const status = useAppSelector(state => (subscribeDir ? state.disk.status : 'idle'));
  const errorMessage = useAppSelector(state => (subscribeDir ? state.disk.errorMessage : null));
  const errorReason = useAppSelector(state => (subscribeDir ? state.disk.errorReason : null));
  const goneDirKey = useAppSelector(state => (subscribeDir ? state.disk.goneDirKey : null));

  const actions = useActions(diskActions, disk, downloads);
  return useWithData(actions, { snapshot, status, errorMessage, errorReason, goneDirKey });
}

const counted =
  (textOf: (progress: { done: number; total: number }) => string) => (done: number, total: number) => {
    if (total >= countedFrom) showFeedbackToast(textOf({ done, total }));
  };

const diskActions = (disk: DiskService, downloads: DiskDownloadService) => ({
  invalidateDirCaches: (dirKeys: readonly string[]) => disk.invalidateDirCaches(dirKeys),
  patchCachedItem: (dirKey: string, itemKey: string, fields: Partial<DiskItem>) =>
    disk.patchCachedItem(dirKey, itemKey, fields),
  withNewNames: (path: readonly DirPathEntry[]) => disk.withNewNames(path),

  ...methods(disk, ['openDir', 'loadSubDirs'], withoutNetwork),
  ...methods(disk, ['setSort', 'queryDirContent', 'getBreadcrumb', 'loadDirBatch', 'createFolder', 'rename']),
  refresh: action(() => disk.refreshCurrentDir()),
  move: action((items: DiskItem[], srcParentKey: string, dstParentKey: string) =>
    disk.move(items, srcParentKey, dstParentKey, showMoved),
  ),
  copy: action((items: DiskItem[], srcParentKey: string, dstParentKey: string) =>
    disk.copy(items, srcParentKey, dstParentKey, showCopied),
  ),
  remove: action(async (items: DiskItem[]): Promise<true> => {
    const show = (done: number) =>
      showProgressToast(translate('已删除'), Math.floor((done / items.length) * 100), true);
    const isCounted = items.length >= countedFrom;
    if (isCounted) show(0);
    await disk.remove(items, (done, total) => {
      if (isCounted && done < total) show(done);
    });
    return true;
  }),

  download: action((items: readonly DownloadItem[]) =>
    downloads.fetchDownloadInfo(items, undefined, undefined, showFound),
  ),
  downloadPack: action((items: readonly DownloadItem[]) => downloads.fetchPackDownloadInfo(items)),
});

const showMoved = counted(progress => translate('已移动 {{done}}/{{total}} 项', progress));
const showCopied = counted(progress => translate('已复制 {{done}}/{{total}} 项', progress));
const showFound = counted(progress => translate('已获取下载信息 {{done}}/{{total}} 个', progress));
