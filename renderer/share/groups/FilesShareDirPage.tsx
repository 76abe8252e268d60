import { useEffect } from 'react';
import { useLocation } from 'react-router';
import type { DirPathEntry } from '../../drive/records';
import { useUser } from '../../foundation/account/useUser';
import type { GroupNavState } from '../../foundation/page/navigationBus';
import { useAppSelector } from '../../foundation/store/appState';
import { GroupListPage } from './GroupListPage';
import { OpenGroupPage } from './OpenGroupPage';
import { useGroupHistory } from './useGroupHistory';
import { useGroupMembership } from './useGroupMembership';
import { useShareDir } from './useShareDir';
import './FilesShareDirPage.css';

const none: DirPathEntry[] = [];

/** Folders that several people share: the list of groups, or the group that is open. */
export function FilesShareDirPage() {
  const detail = useAppSelector(state => state.shareDir.detail);
  const { loadShareDirs, findShareDir, openShareDir } = useShareDir();
  const state = useLocation().state as GroupNavState | null;
  const { userInfo, fetchUserInfo } = useUser();
  const membership = useGroupMembership();
  const openNamed = async ([top, ...below]: readonly DirPathEntry[]) => {
    const group = await findShareDir.run(top!.key);
    if (group) await openShareDir.run(group, below);
  };
  // Before the list is asked for: a group that is looked for meanwhile isn't found.
  useGroupHistory(detail?.path ?? none, openNamed);
  useEffect(() => {
    const arriving = state?.groupPath ? openNamed(state.groupPath) : loadShareDirs.run();
    void arriving.catch(() => {}); // the list and the open group tell it by themselves
    if (!userInfo) void fetchUserInfo.run().catch(() => {});
  }, []);
  return (
    <>
      {detail ? (
        <OpenGroupPage detail={detail} membership={membership} />
      ) : (
        <GroupListPage membership={membership} />
      )}
      {membership.dialogs}
    </>
  );
}
