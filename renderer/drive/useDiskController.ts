import { useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import { useAppSelector } from '../foundation/store/appState';
import { showFeedbackToast, showProgressToast } from '../kit/message/feedbackToast';
import type { DirPathEntry } from './records';
import {
  type DiskDownloadService,
  type DownloadItem,
  diskDownloadServiceToken,
} from './services/DiskDownloadService';
import { type DirSort, type DiskService, diskServiceToken } from './services/DiskService';
import type { OpenDirOptions } from './services/OpenFolder';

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

  const calls = useMemo(
    () => ({
      ...browseCalls(disk),
      ...changeCalls(disk),
      ...downloadCalls(downloads),
    }),
    [disk, downloads],
  );

  const openDir = useAsyncAction(calls.openDir, withoutNetwork);
  const refresh = useAsyncAction(calls.refresh);
  const setSort = useAsyncAction(calls.setSort);
  const createFolder = useAsyncAction(calls.createFolder);
  const rename = useAsyncAction(calls.rename);
  const move = useAsyncAction(calls.move);
  const copy = useAsyncAction(calls.copy);
  const remove = useAsyncAction(calls.remove);
  const loadSubDirs = useAsyncAction(calls.loadSubDirs, withoutNetwork);
  const queryDirContent = useAsyncAction(calls.queryDirContent);
  const getBreadcrumb = useAsyncAction(calls.getBreadcrumb);
  const loadDirBatch = useAsyncAction(calls.loadDirBatch);
  const download = useAsyncAction(calls.download);
  const downloadPack = useAsyncAction(calls.downloadPack);
  const { invalidateDirCaches, patchCachedItem, withNewNames } = calls;

  const controller = {
    snapshot,
    status,
    errorMessage,
    errorReason,
    goneDirKey,
    openDir,
    refresh,
    invalidateDirCaches,
    setSort,
    createFolder,
    rename,
    move,
    copy,
    remove,
    loadSubDirs,
    queryDirContent,
    getBreadcrumb,
    loadDirBatch,
    download,
    downloadPack,
    patchCachedItem,
    withNewNames,
  };
  // The same object as long as everything in it is the same.
  return useMemo(() => controller, Object.values(controller));
}

const browseCalls = (disk: DiskService) => ({
  openDir: (dirKey: string, options?: OpenDirOptions) => disk.openDir(dirKey, options),
  refresh: () => disk.refreshCurrentDir(),
  invalidateDirCaches: (dirKeys: readonly string[]) => disk.invalidateDirCaches(dirKeys),
  patchCachedItem: (dirKey: string, itemKey: string, fields: Partial<DiskItem>) =>
    disk.patchCachedItem(dirKey, itemKey, fields),
  withNewNames: (path: readonly DirPathEntry[]) => disk.withNewNames(path),
  setSort: (sort: DirSort) => disk.setSort(sort),
  loadSubDirs: (dirKey: string, onKnown?: (folders: DiskItem[]) => void) => disk.loadSubDirs(dirKey, onKnown),
  queryDirContent: (dirKey: string) => disk.queryDirContent(dirKey),
  getBreadcrumb: (dirKey: string) => disk.getBreadcrumb(dirKey),
  loadDirBatch: (parentKey: string) => disk.loadDirBatch(parentKey),
});

const changeCalls = (disk: DiskService) => ({
  createFolder: (parentKey: string, dirName: string, grandParentKey?: string) =>
    disk.createFolder(parentKey, dirName, grandParentKey),
  rename: (item: DiskItem, newName: string) => disk.rename(item, newName),
  move: (items: DiskItem[], srcParentKey: string, dstParentKey: string) =>
    disk.move(items, srcParentKey, dstParentKey, (done, total) => {
      if (total >= countedFrom) showFeedbackToast(translate('已移动 {{done}}/{{total}} 项', { done, total }));
    }),
  copy: (items: DiskItem[], srcParentKey: string, dstParentKey: string) =>
    disk.copy(items, srcParentKey, dstParentKey, (done, total) => {
      if (total >= countedFrom) showFeedbackToast(translate('已复制 {{done}}/{{total}} 项', { done, total }));
    }),
  async remove(items: DiskItem[]): Promise<true> {
    const show = (done: number) =>
      showProgressToast(translate('已删除'), Math.floor((done / items.length) * 100), true);
    const isCounted = items.length >= countedFrom;
    if (isCounted) show(0);
    await disk.remove(items, (done, total) => {
      if (isCounted && done < total) show(done);
    });
    return true;
  },
});

const downloadCalls = (downloads: DiskDownloadService) => ({
  download: (items: readonly DownloadItem[]) =>
    downloads.fetchDownloadInfo(items, undefined, undefined, (done, total) => {
      if (total >= countedFrom) {
        showFeedbackToast(translate('已获取下载信息 {{done}}/{{total}} 个', { done, total }));
      }
    }),
  downloadPack: (items: readonly DownloadItem[]) => downloads.fetchPackDownloadInfo(items),
});
