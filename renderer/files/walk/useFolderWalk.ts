import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { DirPathEntry } from '../../drive/records';
import type { DiskController } from '../../drive/useDiskController';
import type { ListFailure } from '../../fileList/controls/ListContent';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { useRetries } from '../../foundation/network/useRetries';
import { useIsActivePage } from '../../foundation/page/activePage';
import type { FilesNavState, GroupNavState } from '../../foundation/page/navigationBus';
import { attempt } from '../../kit/message/attempt';
import { showFailure } from '../../kit/message/feedbackToast';
import { useDirectoryStack } from './useDirectoryStack';
import { useFilesNavHistory } from './useFilesNavHistory';

interface FolderWalkOptions {
  disk: DiskController;
  /** The rows on screen make way for others. */
  onLeave: () => void;
  /** Another page sent the user here, and the folder that it meant is listed. */
  onArrive: (state: FilesNavState) => void;
}

/** Which folder is open, and the ways from one to another. */
export function useFolderWalk({ disk, onLeave, onArrive }: FolderWalkOptions) {
  const { mainDirKey, rootDirKey, fetchUserInfo, status: accountStatus } = useUser();
  const { path, current, enter, jumpTo, replacePath, restoreOrReset } = useDirectoryStack();
  const navigate = useNavigate();
  const { key: place, state } = useLocation();
  const sentHere = state && !state.filesNav ? (state as FilesNavState) : undefined;
  /** Raised by every step, so that what a slower one finds out later changes nothing. */
  const turn = useRef(0);

  const list = async ({ key, name }: DirPathEntry): Promise<boolean> => {
    const mine = ++turn.current;
    // A failure is told by the drive's state.
    const listing = await disk.openDir.run(key, { getAbstractUrl: true, dirName: name });
    return listing !== undefined && mine === turn.current;
  };

  const history = useFilesNavHistory(({ dirPath }) => {
    onLeave();
    const named = disk.withNewNames(dirPath);
    replacePath(named);
    void list(named.at(-1)!);
  });

  /** Puts the page where the way to it leads: to a folder that another page named, or where the user was last. */
  const settle = async (mainKey: string): Promise<boolean> => {
    const root = { key: mainKey, name: translate('全部') };
    restoreOrReset(root);
    let dirPath: readonly DirPathEntry[] = [root];
    if (path[0]?.key === mainKey) {
      dirPath = disk.withNewNames(path);
      replacePath(dirPath);
    }
    if (sentHere?.targetDirKey) {
      const mine = ++turn.current;
      const found = await pathTo(disk, sentHere);
      if (mine !== turn.current) return false;
      // The way may begin at the account's root, and what lies there is shown in the main folder.
      const isTop = ({ key }: Pick<DirPathEntry, 'key'>) => key === mainKey || key === rootDirKey;
      const top = found.findLastIndex(isTop);
      if (top < 0 && found.length > 0) {
        // It belongs to a share group, and those have a page of their own.
        const state: GroupNavState = { groupPath: found };
        void navigate('/files/share-dir', { replace: true, state });
        return false;
      }
      onLeave();
      const { targetDirKey: key, targetDirName: name = translate('文件夹') } = sentHere;
      const way = found.length ? found.slice(top + 1) : [{ key, name }];
      dirPath = [root, ...way.filter(folder => !isTop(folder))];
      replacePath(dirPath);
    }
    history.replace(dirPath, null);
    return list(dirPath.at(-1)!);
  };
  const tellArrival = useEffectEvent(onArrive);
  const arrive = useEffectEvent(async () => {
    if (state?.filesNav) return;
    if (!mainDirKey) {
      await fetchUserInfo.run().catch(() => {});
      return;
    }
    if ((await settle(mainDirKey)) && sentHere) tellArrival(sentHere);
  });
  useEffect(() => void arrive(), [place, mainDirKey]);
  // Who has gone to another page isn't called back.
  useEffect(
    () => () => {
      turn.current += 1;
    },
    [],
  );

  /** A folder that is gone leads to the one that held it. */
  const leaveGone = useEffectEvent(() => {
    const index = path.findIndex(({ key }) => key === disk.goneDirKey);
    if (index < 1) return;
    showFailure(disk.errorMessage!);
    onLeave();
    const rest = path.slice(0, index);
    replacePath(rest);
    history.replace(rest, null);
    void list(rest.at(-1)!);
  });
  useEffect(() => leaveGone(), [disk.goneDirKey]);

  /** The folder that another page named isn't known yet. */
  const isArriving = Boolean(sentHere?.targetDirKey);
  const hasNoAccount = accountStatus === 'rejected';
  const failure: ListFailure | undefined =
    // On arrival, the drive may still tell the failure of the folder that was open before.
    disk.status === 'rejected' && !isArriving
      ? { message: disk.errorMessage!, reason: disk.errorReason ?? undefined }
      : hasNoAccount && !current
        ? { message: translate('加载用户信息失败，请刷新重试') }
        : undefined;

  const isAsking = [disk.openDir, disk.refresh].some(({ state }) => state.status === 'pending');
  const outcome = disk.status === 'rejected' && !disk.goneDirKey ? 'failed' : 'done';
  useRetries(useIsActivePage() && !isAsking ? outcome : 'other', () => disk.refresh.run().catch(() => {}));

  return {
    path,
    current,
    failure,
    isArriving,
    enter(folder: DirPathEntry) {
      onLeave();
      enter(folder);
      history.push([...path, folder], null);
      void list(folder);
    },
    jumpTo(index: number) {
      onLeave();
      jumpTo(index);
      history.push(path.slice(0, index + 1), null);
      void list(path[index]!);
    },
    /** Once more, if it could not be read. Nobody waits for it who has a folder on screen. */
    async askForAccount(): Promise<boolean> {
      if (!hasNoAccount) return true;
      const account = fetchUserInfo.runOrThrow({ trial: true });
      if (!current) return attempt(() => account);
      account.catch(() => {});
      return true;
    },
    /** After a failure. */
    listAgain: async () => (current ? list(current) : false),
  };
}

/** From the top of the drive, or of a share group, down to the folder that was named; empty when nobody knows. */
const pathTo = async (disk: DiskController, { targetDirKey = '' }: FilesNavState): Promise<DirPathEntry[]> =>
  (await disk.getBreadcrumb.run(targetDirKey).catch(() => undefined)) ?? [];
