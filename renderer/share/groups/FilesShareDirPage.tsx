import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { useUser } from '../../foundation/account/useUser';
import type { GroupNavState } from '../../foundation/page/navigationBus';
import { useAppSelector } from '../../foundation/store/appState';
import { GroupListPage } from './GroupListPage';
import { OpenGroupPage } from './OpenGroupPage';
import { useGroupMembership } from './useGroupMembership';
import { useShareDir } from './useShareDir';
import './FilesShareDirPage.css';

/** Folders that several people share: the list of groups, or the group that is open. */
export function FilesShareDirPage() {
  const detail = useAppSelector(state => state.shareDir.detail);
  const { loadShareDirs, openShareDir } = useShareDir();
  const state = useLocation().state as GroupNavState | null;
  const { userInfo, fetchUserInfo } = useUser();
  const membership = useGroupMembership();
  const arrive = async () => {
    const groups = await loadShareDirs.run().catch(() => undefined);
    const [top, ...below] = state?.groupPath ?? [];
    const group = groups?.find(({ dirKey }) => dirKey === top?.key);
    if (group) await openShareDir.run(group, below).catch(() => {});
  };
  useEffect(() => {
    void arrive();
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
