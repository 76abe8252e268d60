import { useEffect } from 'react';
import { useUser } from '../../foundation/account/useUser';
import { useAppSelector } from '../../foundation/store/appState';
import { GroupListPage } from './GroupListPage';
import { OpenGroupPage } from './OpenGroupPage';
import { useGroupMembership } from './useGroupMembership';
import { useShareDir } from './useShareDir';
import './FilesShareDirPage.css';

/** Folders that several people share: the list of groups, or the group that is open. */
export function FilesShareDirPage() {
  const detail = useAppSelector(state => state.shareDir.detail);
  const { loadShareDirs } = useShareDir();
  const { userInfo, fetchUserInfo } = useUser();
  const membership = useGroupMembership();
  useEffect(() => {
    void loadShareDirs.run();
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
