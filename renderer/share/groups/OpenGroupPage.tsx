import { useState } from 'react';
import { useNavigate } from 'react-router';
import { BatchActionBar } from '../../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { DragOverlay } from '../../fileList/controls/DragOverlay';
import { ListContent } from '../../fileList/controls/ListContent';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { type ViewMode, ViewSwitch } from '../../fileList/controls/ViewSwitch';
import { pageMenuOf } from '../../fileList/fileMenus';
import { usePageShortcuts } from '../../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../../fileList/usePageMenu';
import { UploadMenu } from '../../files/UploadMenu';
import { translate } from '../../foundation/i18n/i18n';
import { Button } from '../../kit';
import { usePreview } from '../../preview/usePreview';
import type { ShareDirDetail } from '../records';
import { GroupFileList } from './GroupFileList';
import { MembersMenu } from './MembersMenu';
import type { GroupItem } from './toGroupItem';
import { useGroupFileActions } from './useGroupFileActions';
import { useGroupImport } from './useGroupImport';
import type { GroupMembership } from './useGroupMembership';
import { useGroupUploads } from './useGroupUploads';
import { useOpenGroup } from './useOpenGroup';
import { useShareDir } from './useShareDir';

interface OpenGroupPageProps {
  detail: ShareDirDetail;
  membership: GroupMembership;
}

/** A folder of the open group, which other members change at the same time. */
export function OpenGroupPage({ detail, membership }: OpenGroupPageProps) {
  const { path, groupDirKey, groupName, groupPdirKey, ownerUin, hasMore, error } = detail;
  const { folderKey, items, rows, selection, selectedItems, clearSelection, refresh, refreshEntry } =
    useOpenGroup(detail);
  const { openSubDir, jumpToPathIndex, exitDetail } = useShareDir();
  const navigate = useNavigate();
  const [viewMode, setViewMode] = useState<ViewMode>('list');

  const { previewFile, prelaunchPlayer, preview } = usePreview({ place: folderKey });
  const open = (item: GroupItem) => {
    if (item.isDir) void openSubDir.run(item.key, item.name).catch(() => {});
    else void previewFile(item, () => items.filter(({ isDir }) => !isDir));
  };
  const { actions, leaving, naming, dialogs } = useGroupFileActions({
    folderKey,
    selected: selectedItems,
    clearSelection,
  });
  const { download, save, rename, remove } = actions;
  const uploads = useGroupUploads(detail);
  const importing = useGroupImport(() => void refresh());
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const isAny = selectedItems.length > 0;
  usePageShortcuts({
    onSelectAll: () => selection.setAll(true),
    onRename: rename.onClick,
    onDelete: () => isAny && remove.onClick(),
    onDownload: () => isAny && download.onClick(),
    onPreview: () => selectedItems.length === 1 && open(selectedItems[0]!),
  });

  const selectionMenu = [download, save, rename, { key: 'line', type: 'separator' } as const, remove];
  const pageMenu = pageMenuOf({
    refresh: refreshEntry,
    ...uploads.actions,
  });
  const group = { dirKey: groupDirKey, dirName: groupName, pdirKey: groupPdirKey, ownerUin };
  return (
    <div className="share-dir-page" {...pageEvents}>
      <PageHeader
        metaSlot={
          <>
            <UploadMenu {...uploads.actions} />
            <Button icon="add" onClick={importing.start}>
              {translate('导入Harbel文件')}
            </Button>
          </>
        }
        titleSlot={
          <Breadcrumb
            items={[
              { key: 'home', label: translate('首页'), onClick: () => void navigate('/') },
              { key: 'groups', label: translate('共享组'), onClick: exitDetail },
              ...path.map(({ key, name }, index) => ({
                key,
                label: name,
                onClick:
                  index < path.length - 1 ? () => void jumpToPathIndex.run(index).catch(() => {}) : undefined,
              })),
            ]}
          />
        }
        actionsSlot={
          <>
            <MembersMenu members={detail.members} items={membership.menuOf(group)} />
            <ViewSwitch mode={viewMode} onChange={setViewMode} />
          </>
        }
      />
      <div className="share-dir-page__content">
        <ListContent
          count={rows.count}
          isLoading={detail.loading}
          failure={
            error === undefined || (hasMore && rows.count > 0)
              ? undefined
              : { message: translate('共享组文件列表请求失败'), reason: error }
          }
          empty={{
            title: translate('此目录为空'),
            hint: translate('可上传文件，或在右上角的成员菜单中邀请好友'),
          }}
          onRetry={refresh}
        >
          <GroupFileList
            rows={rows}
            selection={selection}
            selectedCount={selectedItems.length}
            viewMode={viewMode}
            folderKey={folderKey}
            hasMore={hasMore}
            error={error}
            onRetry={refresh}
            leaving={leaving}
            naming={naming}
            onClick={prelaunchPlayer}
            onOpen={open}
            onMenu={openMenu}
          />
        </ListContent>
        <DragOverlay visible={uploads.isDropping} />
      </div>
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={!hasMore && selectedItems.length === rows.count}
        selectAllDisabled={hasMore}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={Object.values(actions)}
      />
      {menuOf(isAny ? selectionMenu : pageMenu)}
      {preview}
      {importing.dialog}
      {dialogs}
    </div>
  );
}
