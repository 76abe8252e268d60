import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { ConfirmDialog, type MenuItem } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { withWaitingPointer } from '../../preview/withWaitingPointer';
import { copyWithNotice } from '../links/copyWithNotice';
import { useShare } from '../links/useShare';
import type { ShareResult } from '../records';
import { InviteShareDirDialog } from './InviteShareDirDialog';
import { type GroupRef, useShareDir } from './useShareDir';

export type GroupMembership = ReturnType<typeof useGroupMembership>;

/** Lets others into groups, and leaves or dissolves them. */
export function useGroupMembership() {
  const { inviteShareDir, dissolveShareDir, forceRefreshShareDirs } = useShareDir();
  const { copyLink } = useShare();
  const ownUin = useAppSelector(state => Number(state.auth.uin) || 0);
  const [invitation, setInvitation] = useState<{ isOpen: boolean; result: ShareResult }>();
  /** The group whose invitation is on its way. */
  const wantedKey = useRef<string>(undefined);
  const [ending, setEnding] = useState<{ isOpen: boolean; group: GroupRef }>();

  // What a dialog says stays while it fades away.
  const closeQuestion = () => setEnding(last => last && { ...last, isOpen: false });
  const isOwn = ending?.group.ownerUin === ownUin;
  const invite = async (group: GroupRef) => {
    // Each link is a new one.
    if (wantedKey.current === group.dirKey) return;
    wantedKey.current = group.dirKey;
    const result = await withWaitingPointer(inviteShareDir.run(group)).catch(() => undefined);
    // The dialog names no group, so it shows the link of the one that was clicked last.
    if (wantedKey.current !== group.dirKey) return;
    wantedKey.current = undefined;
    if (result) setInvitation({ isOpen: true, result });
  };
  const end = async ({ dirKey }: GroupRef) => {
    const isDone = await attempt(
      () => dissolveShareDir.runOrThrow(dirKey),
      () => (isOwn ? translate('解散失败') : translate('退出失败')),
    );
    if (!isDone) return;
    closeQuestion();
    showToast(isOwn ? translate('共享组已解散') : translate('已退出共享组'));
    void forceRefreshShareDirs.run();
  };

  return {
    invite: (group: GroupRef) => void invite(group),
    menuOf: (group: GroupRef): MenuItem[] => [
      {
        key: 'invite',
        label: translate('邀请好友'),
        icon: 'user-add',
        onClick: () => void invite(group),
      },
      {
        key: 'end',
        label: group.ownerUin === ownUin ? translate('解散') : translate('退出'),
        icon: 'logout',
        danger: true,
        // An owner who is taken for a member would be asked about leaving, and lose the group.
        disabled: !ownUin,
        onClick: () => setEnding({ isOpen: true, group }),
      },
    ],
    dialogs: (
      <>
        <InviteShareDirDialog
          open={invitation?.isOpen ?? false}
          result={invitation?.result}
          onCopy={address => void copyWithNotice(() => copyLink.runOrThrow(address))}
          onClose={() => setInvitation(invitation && { ...invitation, isOpen: false })}
        />
        <ConfirmDialog
          open={ending?.isOpen ?? false}
          danger
          busy={dissolveShareDir.state.status === 'pending'}
          title={isOwn ? translate('解散共享组') : translate('退出共享组')}
          content={isOwn ? translate('确定要解散该共享组吗？') : translate('确定要退出该共享组吗？')}
          detail={
            <>
              <div>{ending?.group.dirName}</div>
              {isOwn
                ? translate('解散共享组后，共享组的所有文件将丢失')
                : translate('退出后将无法访问该共享组的文件')}
            </>
          }
          onConfirm={() => void end(ending!.group)}
          onCancel={closeQuestion}
        />
      </>
    ),
  };
}
