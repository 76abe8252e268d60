import { useMemo } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { useService } from '../../foundation/container/useService';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import { type ShareService, shareServiceToken } from '../links/ShareService';
import type { ShareDirCopyRequest, ShareDirEntry, ShareDirGroup } from '../records';
import { buildShareDirCopyRequests } from './buildShareDirCopyRequests';
import { type ShareDirService, shareDirServiceToken } from './ShareDirService';

/** The list tells by itself how it goes. */
const silent = { silent: true };

/** What a screen can do with share groups. Each action is {state, run, runOrThrow}. */
export function useShareDir() {
  const service = useService(shareDirServiceToken);
  const links = useService(shareServiceToken);
  const calls = useMemo(() => shareDirCalls(service, links), [service, links]);
  return {
    loadShareDirs: useAsyncAction(service.loadShareDirs, silent),
    forceRefreshShareDirs: useAsyncAction(service.forceRefreshShareDirs, silent),
    createShareDir: useAsyncAction(calls.createShareDir),
    dissolveShareDir: useAsyncAction(calls.dissolveShareDir),
    inviteShareDir: useAsyncAction(calls.inviteShareDir),
    openShareDir: useAsyncAction(service.openShareDir),
    openSubDir: useAsyncAction(service.openSubDir),
    jumpToPathIndex: useAsyncAction(service.jumpToPathIndex),
    exitDetail: service.exitDetail,
    refreshDetail: useAsyncAction(service.refreshDetail),
    copyFromHarbel: useAsyncAction(calls.copyFromHarbel),
    copyDiskItemsToShareDir: useAsyncAction(calls.copyDiskItemsToShareDir),
    renameFile: useAsyncAction(calls.renameFile),
    deleteFiles: useAsyncAction(calls.deleteFiles),
    saveToCloud: useAsyncAction(calls.saveToCloud),
  };
}

const shareDirCalls = (service: ShareDirService, links: ShareService) => ({
  createShareDir: (name: string) => service.createShareDir(name),
  dissolveShareDir: (...group: Parameters<ShareDirService['dissolveShareDir']>) =>
    service.dissolveShareDir(...group),
  /** Whoever opens the link can join the group. */
  inviteShareDir: ({ pdirKey, dirKey, ownerUin, dirName }: ShareDirGroup) =>
    links.createShare({
      fileList: [],
      dirList: [{ pdir_key: pdirKey, dir_key: dirKey, owner_uin: ownerUin }],
      shareType: 1,
      shareName: dirName,
    }),
  copyFromHarbel: (request: ShareDirCopyRequest) => service.copyFromHarbel(request),
  async copyDiskItemsToShareDir(group: ShareDirGroup, items: readonly DiskItem[]): Promise<true> {
    const requests = buildShareDirCopyRequests(items, {
      dstPdirKey: group.dirKey,
      dstPpdirKey: group.pdirKey,
      dstOwnerUin: group.ownerUin,
      shareRootDirUin: group.ownerUin,
      shareRootDirKey: group.dirKey,
    });
    for (const request of requests) await service.copyFromHarbel(request);
    return true;
  },
  renameFile: (entry: ShareDirEntry, newName: string) => service.renameFile(entry, newName),
  async deleteFiles(entries: readonly ShareDirEntry[]): Promise<true> {
    await service.deleteFiles(entries);
    return true;
  },
  async saveToCloud(entries: readonly ShareDirEntry[], dstPdirKey: string, dstPpdirKey: string) {
    await service.saveToCloud(entries, dstPdirKey, dstPpdirKey);
    return true;
  },
});
