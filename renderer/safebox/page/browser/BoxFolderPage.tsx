import type { ReactNode } from 'react';
import type { DiskItem } from '../../../../common/diskItem';
import { BatchActionBar } from '../../../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../../../fileList/controls/Breadcrumb';
import type { BreadcrumbItem } from '../../../fileList/controls/collapseBreadcrumb';
import { ListContent } from '../../../fileList/controls/ListContent';
import { PageHeader } from '../../../fileList/controls/PageHeader';
import { SortMenu } from '../../../fileList/controls/SortMenu';
import { type ViewMode, ViewSwitch } from '../../../fileList/controls/ViewSwitch';
import { fileKeysOf, groupActions, pageMenuOf, pickActions, viewActionOf } from '../../../fileList/fileMenus';
import type { SortSpec } from '../../../fileList/kinds/itemOrder';
import { usePageShortcuts } from '../../../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../../../fileList/usePageMenu';
import { useLeftFolder } from '../../../files/walk/useLeftFolder';
import { translate } from '../../../foundation/i18n/i18n';
import { useRefreshShortcut } from '../../../foundation/page/useRefreshShortcut';
import { BoxFileList } from './BoxFileList';
import { useBoxActions } from './useBoxActions';
import { useBoxUploads } from './useBoxUploads';
import type { OpenBoxFolder } from './useOpenBoxFolder';
import { useOpenBoxItem } from './useOpenBoxItem';

interface BoxFolderPageProps {
  folder: OpenBoxFolder;
  crumbs: BreadcrumbItem[];
  /** Locks the box. */
  lockButton: ReactNode;
  viewMode: ViewMode;
  onViewModeChange: (mode: ViewMode) => void;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  onOpenArchive: (archive: DiskItem) => void;
  /** The archive of this folder that the user has just come out of, by its key. */
  leftArchive?: string;
}

/** A folder of the open box. */
export function BoxFolderPage({ folder, viewMode, sort, ...props }: BoxFolderPageProps) {
  const { path, rows, selection, selectedItems, hasMore, failure } = folder;
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const { actions, download, dialogs, ...marks } = useBoxActions(folder, item => openItem(item));
  const { openItem, preview } = useOpenBoxItem({
    folder,
    onOpenArchive: props.onOpenArchive,
    onDownload: item => void download([item]),
  });
  const uploads = useBoxUploads(folder.place);
  const leftFolder = useLeftFolder(path);
  const refresh = useRefreshShortcut(() => void folder.refresh());
  usePageShortcuts({
    ...fileKeysOf(actions, selectedItems.length),
    onSelectAll: () => selection.setAll(true),
  });

  const count = selectedItems.length;
  const selectionMenu = [['download', 'moveOut', 'move'], ['rename', 'details'], ['delete']] as const;
  const switchView = viewActionOf(viewMode, props.onViewModeChange);
  return (
    <div className="files-page vd-safebox-page" {...pageEvents}>
      <PageHeader
        metaSlot={
          <>
            {uploads.buttons}
            {props.lockButton}
          </>
        }
        titleSlot={<Breadcrumb items={props.crumbs} />}
        actionsSlot={
          <>
            {viewMode === 'grid' && <SortMenu sort={sort} onChange={props.onSortChange} />}
            <ViewSwitch mode={viewMode} onChange={props.onViewModeChange} />
          </>
        }
      />
      <div className="files-page__content">
        <ListContent
          count={rows.count}
          isLoading={folder.isLoading}
          failure={failure && { message: translate('保险箱加载失败'), reason: failure.reason }}
          empty={{
            title: path.length > 1 ? translate('此目录为空') : translate('保险箱为空'),
            hint: translate('上传或移入的文件会显示在这里'),
          }}
          onRetry={folder.retry}
        >
          <BoxFileList
            {...marks}
            folder={folder}
            viewMode={viewMode}
            sort={sort}
            onSortChange={props.onSortChange}
            startId={leftFolder ?? props.leftArchive}
            onOpen={openItem}
            onMenu={openMenu}
          />
        </ListContent>
      </div>
      <BatchActionBar
        selectedCount={count}
        selectAll={count === rows.count}
        hasMore={hasMore}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={pickActions(['download', 'moveOut', 'delete'], actions)}
        moreActions={pickActions(['move', 'rename', 'details'], actions)}
      />
      {menuOf(
        count
          ? groupActions(selectionMenu, actions)
          : pageMenuOf({ refresh, switchView, ...uploads.actions }),
      )}
      {preview}
      {dialogs}
      {uploads.flight}
    </div>
  );
}
