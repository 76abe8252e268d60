import { useService } from '../../foundation/container/useService';
import { action, methods, useActions } from '../../foundation/network/useActions';
import { type ShareService, shareServiceToken } from '../links/ShareService';
import type { ShareDirGroup } from '../records';
import { type ShareDirService, shareDirServiceToken } from './ShareDirService';

/** A group of the list, or the open one. */
export type GroupRef = Pick<ShareDirGroup, 'pdirKey' | 'dirKey' | 'ownerUin' | 'dirName'>;

/** The lists tell by themselves how it goes, also that there is no network. */
const shownInList = { skipNetworkCheck: true };

/** What a screen can do with share groups. Each action is {state, run, runOrThrow}. */
export const useShareDir = () =>
  useActions(groupActions, useService(shareDirServiceToken), useService(shareServiceToken));

const groupActions = (service: ShareDirService, links: ShareService) => ({
  exitDetail: service.exitDetail,
  listHarbelDir: service.listHarbelDir,
  inviteShareDir: action(invitationBy(links)),
  ...methods(
    service,
    [
      'loadShareDirs',
      'forceRefreshShareDirs',
      'findShareDir',
      'openShareDir',
      'openSubDir',
      'jumpToPathIndex',
      'refreshDetail',
    ],
    shownInList,
  ),
  ...methods(service, [
    'createShareDir',
    'dissolveShareDir',
    'importToOpenDir',
    'copyDiskItemsToShareDir',
    'renameFile',
    'deleteFiles',
    'saveToCloud',
  ]),
});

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
