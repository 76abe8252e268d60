import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import { type ShareService, shareServiceToken } from '../links/ShareService';
import type { ShareDirGroup } from '../records';
import { shareDirServiceToken } from './ShareDirService';

/** A group of the list, or the open one. */
export type GroupRef = Pick<ShareDirGroup, 'pdirKey' | 'dirKey' | 'ownerUin' | 'dirName'>;

/** The lists tell by themselves how it goes, also that there is no network. */
const shownInList = { trackState: false, skipNetworkCheck: true };

/** What a screen can do with share groups. Each action is {state, run, runOrThrow}. */
export function useShareDir() {
  const service = useService(shareDirServiceToken);
  const links = useService(shareServiceToken);
  const invite = useMemo(() => invitationBy(links), [links]);
  return {
    loadShareDirs: useAsyncAction(service.loadShareDirs, shownInList),
    forceRefreshShareDirs: useAsyncAction(service.forceRefreshShareDirs, shownInList),
    findShareDir: useAsyncAction(service.findShareDir, shownInList),
    createShareDir: useAsyncAction(service.createShareDir),
    dissolveShareDir: useAsyncAction(service.dissolveShareDir),
    inviteShareDir: useAsyncAction(invite),
    openShareDir: useAsyncAction(service.openShareDir, shownInList),
    openSubDir: useAsyncAction(service.openSubDir, shownInList),
    jumpToPathIndex: useAsyncAction(service.jumpToPathIndex, shownInList),
    exitDetail: service.exitDetail,
    refreshDetail: useAsyncAction(service.refreshDetail, shownInList),
    listHarbelDir: service.listHarbelDir,
    importToOpenDir: useAsyncAction(service.importToOpenDir),
    copyDiskItemsToShareDir: useAsyncAction(service.copyDiskItemsToShareDir),
    renameFile: useAsyncAction(service.renameFile),
    deleteFiles: useAsyncAction(service.deleteFiles),
    saveToCloud: useAsyncAction(service.saveToCloud),
  };
}

/** An invitation is a link to the group's folder: whoever opens it can join. */
const invitationBy =
  (links: ShareService) =>
  ({ pdirKey, dirKey, ownerUin, dirName }: GroupRef) =>
    links.createShare({
      fileList: [],
      dirList: [{ pdir_key: pdirKey, dir_key: dirKey, owner_uin: ownerUin }],
      shareType: 1,
      shareName: dirName,
    });
