import { useMemo, useState } from 'react';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { ListBody } from '../../fileList/controls/ListBody';
import { ListContent } from '../../fileList/controls/ListContent';
import { useFileList } from '../../fileList/rows/useFileList';
import type { RowIds } from '../../fileList/rows/useRowSelection';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { Button, ConfirmDialog, Menu, type MenuItem, NameField } from '../../kit';
import { isUngrouped } from '../albumNameOf';
import { useAlbumActions } from '../library/useAlbumActions';
import { AlbumCard, NewAlbumCard } from './AlbumCard';
import { GroupCoverPicker } from './GroupCoverPicker';
import { NewAlbumDialog } from './NewAlbumDialog';
import { useGroupChanges } from './useGroupChanges';
import './AlbumGroupGrid.css';

const newAlbum = 'new';

interface AlbumGroupGridProps {
  /** The album that the user comes from. */
  leftAlbum: number | undefined;
}

/** All albums, and a card that makes another one. */
export function AlbumGroupGrid({ leftAlbum }: AlbumGroupGridProps) {
  const { groups, groupsInitialized, groupsError } = useAppSelector(state => state.album);
  const { enterGroup, refreshGroups } = useAlbumActions();
  const changes = useGroupChanges(groups);
  const { renamedId, deleted } = changes;
  const [menu, setMenu] = useState<{ position: { x: number; y: number }; groupId: number }>();
  const [coverId, setCoverId] = useState<number>();
  const [isMaking, setMaking] = useState(false);
  const [madeId, setMadeId] = useState<number>();

  const rows = useMemo(
    (): RowIds => ({
      count: groups.length && groups.length + 1,
      idAt: index => (index ? String(groups[index - 1]!.groupId) : newAlbum),
    }),
    [groups],
  );
  const { listProps, start, end } = useFileList({
    isGrid: true,
    rows,
    startId: (madeId ?? leftAlbum)?.toString(),
    onOpen(id) {
      if (id === newAlbum) setMaking(true);
      else if (id !== renamedId) void enterGroup.run(Number(id)).catch(() => {});
    },
    onMenu: (position, id) => setMenu({ position, groupId: Number(id) }),
  });

  const groupOf = (id: number | undefined) => groups.find(({ groupId }) => groupId === id);
  const menuGroup = groupOf(menu?.groupId);
  const coverGroup = groupOf(coverId);
  const menuItems: MenuItem[] = [];
  if (menuGroup) {
    const { groupId, picCount } = menuGroup;
    if (picCount > 1)
      menuItems.push({
        key: 'changeCover',
        label: translate('更换封面'),
        icon: 'image',
        onClick: () => setCoverId(groupId),
      });
    if (!isUngrouped(menuGroup))
      menuItems.push(
        {
          key: 'rename',
          label: translate('重命名'),
          icon: 'edit',
          onClick: () => changes.startRename(groupId),
        },
        {
          key: 'delete',
          label: translate('删除'),
          icon: 'delete',
          danger: true,
          onClick: () => changes.askToDelete(menuGroup),
        },
      );
  }

  return (
    <>
      <ListContent
        count={groups.length}
        isLoading={!groupsInitialized}
        failure={groupsError === null ? undefined : { message: groupsError }}
        empty={{
          title: translate('暂无相册'),
          action: <Button onClick={() => setMaking(true)}>{translate('新建相册')}</Button>,
        }}
        onRetry={() => refreshGroups.run().catch(() => {})}
      >
        <ListBody {...listProps} attributes={gridRoles.plainGrid} margin={24}>
          <div {...gridRoles.row} className="album-grid">
            {start === 0 && <NewAlbumCard id={newAlbum} label={translate('新建相册')} />}
            {groups.slice(Math.max(start - 1, 0), end - 1).map(group => (
              <AlbumCard
                key={group.groupId}
                group={group}
                nameField={
                  String(group.groupId) === renamedId && (
                    <NameField
                      value={group.groupName}
                      label={translate('重命名')}
                      select="all"
                      size="small"
                      draft={changes.draft}
                      onCommit={name => void changes.rename(group, name)}
                      onCancel={changes.stopRename}
                    />
                  )
                }
              />
            ))}
          </div>
        </ListBody>
      </ListContent>
      <Menu
        open={menuItems.length > 0}
        position={menu?.position}
        items={menuItems}
        onClose={() => setMenu(undefined)}
      />
      {deleted && (
        <ConfirmDialog
          open
          title={translate('删除分组')}
          icon="info-circle"
          content={translate('确定要删除这个分组吗？')}
          detail={deleted.groupName}
          busy={changes.isDeleting}
          okText={changes.isDeleting ? translate('删除中…') : undefined}
          onConfirm={() => void changes.deleteGroup()}
          onCancel={changes.keepGroup}
        />
      )}
      {isMaking && (
        <NewAlbumDialog problemOf={changes.problemOf} onMade={setMadeId} onClose={() => setMaking(false)} />
      )}
      {coverGroup && <GroupCoverPicker group={coverGroup} onClose={() => setCoverId(undefined)} />}
    </>
  );
}
