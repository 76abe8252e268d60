import { useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { ListContent } from '../../fileList/controls/ListContent';
import { PageHeader } from '../../fileList/controls/PageHeader';
import type { ListRows } from '../../fileList/rows/useListRows';
import { usePageShortcuts } from '../../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../../fileList/usePageMenu';
import { selectUserInfo } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { useRefreshShortcut } from '../../foundation/page/useRefreshShortcut';
import { useAppSelector } from '../../foundation/store/appState';
import { Button, type MenuItem } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import type { ShareDirGroup } from '../records';
import { GroupTable } from './GroupTable';
import { NewGroupDialog } from './NewGroupDialog';
import { useGroupList } from './useGroupList';
import type { GroupMembership } from './useGroupMembership';
import { useShareDir } from './useShareDir';

/** The groups that the account belongs to. */
export function GroupListPage({ membership }: { membership: GroupMembership }) {
  const { items, initialized, loading, error } = useGroupList();
  const userNickname = useAppSelector(selectUserInfo)?.nickName ?? '';
  const { loadShareDirs, forceRefreshShareDirs, createShareDir, openShareDir } = useShareDir();
  const navigate = useNavigate();
  const [isCreating, setCreating] = useState(false);
  /** The group that the menu is about. */
  const [chosen, setChosen] = useState<ShareDirGroup>();
  const { openMenu, pageEvents, menuOf } = usePageMenu({ clear: () => setChosen(undefined) });
  const rows = useMemo(
    (): ListRows<ShareDirGroup> => ({
      count: items.length,
      idAt: index => items[index]!.dirKey,
      itemAt: index => items[index]!,
    }),
    [items],
  );
  const refreshEntry = useRefreshShortcut(() => void forceRefreshShareDirs.run());
  usePageShortcuts({});

  const create = async (name: string) => {
    const isMade = await attempt(
      () => createShareDir.runOrThrow(name),
      () => translate('创建失败'),
    );
    if (isMade) showToast(translate('创建成功'));
    return isMade;
  };
  const pageMenu: MenuItem[] = [
    { key: 'refresh', ...refreshEntry },
    { key: 'line', type: 'separator' },
    { key: 'create', label: translate('新建共享组'), icon: 'add', onClick: () => setCreating(true) },
  ];
  return (
    <div className="share-dir-page" {...pageEvents}>
      <PageHeader
        metaSlot={
          <Button theme="primary" icon="add" onClick={() => setCreating(true)}>
            {translate('新建共享组')}
          </Button>
        }
        titleSlot={
          <Breadcrumb
            items={[
              { key: 'home', label: translate('首页'), onClick: () => void navigate('/') },
              { key: 'groups', label: translate('共享组') },
            ]}
          />
        }
      />
      <ListContent
        count={rows.count}
        isLoading={loading || !initialized}
        failure={
          error === undefined
            ? undefined
            : { message: rows.count > 0 ? error : translate('加载失败：{{error}}', { error }) }
        }
        empty={{ title: translate('暂无共享组'), hint: translate('新建共享组后可邀请好友一起存放文件') }}
        onRetry={loadShareDirs.run}
      >
        <GroupTable
          rows={rows}
          onOpen={group => void openShareDir.run(group).catch(() => {})}
          onInvite={membership.invite}
          onMenu={(position, group) => {
            setChosen(group);
            openMenu(position);
          }}
        />
      </ListContent>
      {menuOf(chosen ? membership.menuOf(chosen) : pageMenu)}
      {isCreating && (
        <NewGroupDialog
          title={translate('新建共享组')}
          confirmText={translate('确定')}
          proposedName={translate('{{userNickname}}创建的共享组', { userNickname })}
          onCreate={create}
          onClose={() => setCreating(false)}
        />
      )}
    </div>
  );
}
