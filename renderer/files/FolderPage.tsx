import type { DiskItem } from '../../common/diskItem';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { DragOverlay } from '../fileList/controls/DragOverlay';
import { ListContent } from '../fileList/controls/ListContent';
import {
  barActionsOf,
  type FileActions,
  fileKeysOf,
  moreActionsOf,
  pageMenuOf,
  selectionMenuOf,
  viewActionOf,
} from '../fileList/fileMenus';
import type { TypeTab } from '../fileList/kinds/typeTabs';
import { useDocSubTabPreference, useSortPreference, useViewModePreference } from '../fileList/preferences';
import { usePageShortcuts } from '../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../fileList/usePageMenu';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { FolderHeader } from './FolderHeader';
import { FolderList } from './FolderList';
import { sortFields } from './sortFields';
import { useFolderActions } from './useFolderActions';
import { useOnlineDocument } from './useOnlineDocument';
import { useOpenFolder } from './useOpenFolder';
import { useOpenItem } from './useOpenItem';
import { useLeftFolder } from './walk/useLeftFolder';
import './FolderPage.css';

interface FolderPageProps {
  tab: TypeTab;
  onTabChange: (tab: TypeTab) => void;
  /** Shows an archive in the place of the folder. */
  onOpenArchive: (archive: DiskItem) => void;
  /** The archive of this folder that the user has just come out of, by its key. */
  leftArchive?: string;
}

/** The open folder, whole or narrowed to a type of files. */
export function FolderPage({ tab, onTabChange, onOpenArchive, leftArchive }: FolderPageProps) {
  const [docSubTab, setDocSubTab] = useDocSubTabPreference();
  const [viewMode, setViewMode] = useViewModePreference();
  const [sort, setSort] = useSortPreference('pref:files-all:sort', sortFields);

  const folder = useOpenFolder({
    tab,
    docSubTab,
    sort,
    onArrive({ triggerRenameKey, triggerCreateFolder, triggerCreate, targetArchive }) {
      if (targetArchive) onOpenArchive(targetArchive);
      if (triggerRenameKey) naming.startRename(triggerRenameKey);
      if (triggerCreateFolder) naming.startFolder();
      if (triggerCreate === 'offline') pageActions.offlineDownload?.onClick();
      else if (triggerCreate) void createDocument(triggerCreate);
    },
  });
  const { path, typeTab, rows, selection, selectedItems, naming, isIncomplete } = folder;
  const { openItem, prelaunchPlayer, preview } = useOpenItem(folder, onOpenArchive);
  const { actions, pageActions, paste, dialogs, ...marks } = useFolderActions(folder, openItem);
  const createDocument = useOnlineDocument(path);
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const leftFolder = useLeftFolder(path) ?? leftArchive;

  const showTab = (tab: TypeTab) => {
    folder.letGo();
    onTabChange(tab);
  };
  /** Under another tab the new item might not be seen. */
  const showAll = () => {
    if (typeTab !== 'all') showTab('all');
  };
  const createFolder = () => {
    showAll();
    naming.startFolder();
  };
  const { offlineDownload } = pageActions;
  const pageMenu: FileActions = {
    ...pageActions,
    refresh: useRefreshShortcut(() => void folder.refresh()),
    switchView: viewActionOf(viewMode, setViewMode),
    createFolder: folder.category
      ? undefined
      : { label: translate('新建文件夹'), icon: 'folder-add', onClick: createFolder },
    offlineDownload: offlineDownload && {
      ...offlineDownload,
      onClick() {
        showAll();
        offlineDownload.onClick();
      },
    },
  };
  usePageShortcuts({
    ...fileKeysOf(actions, selectedItems.length),
    onSelectAll: () => selection.setAll(true),
    onPaste: paste,
  });

  return (
    <div className="files-page" {...pageEvents}>
      <FolderHeader
        path={path}
        onJump={folder.jumpTo}
        typeTab={typeTab}
        onTypeTabChange={showTab}
        docSubTab={docSubTab}
        onDocSubTabChange={tab => {
          folder.letGo();
          setDocSubTab(tab);
        }}
        viewMode={viewMode}
        onViewModeChange={setViewMode}
        sort={sort}
        onSortChange={setSort}
        actions={pageMenu}
        onNewFolder={createFolder}
        onNewDocument={kind => {
          showAll();
          void createDocument(kind);
        }}
      />
      <div className="files-page__content">
        <ListContent
          count={rows.count}
          isLoading={isIncomplete}
          failure={folder.failure}
          empty={
            folder.category
              ? { title: translate('暂无内容') }
              : { title: translate('暂无文件'), hint: translate('上传或新建文件夹后会显示在这里') }
          }
          onRetry={folder.refresh}
        >
          <FolderList
            {...marks}
            folder={folder}
            viewMode={viewMode}
            sort={sort}
            onSortChange={setSort}
            startId={leftFolder}
            onClick={prelaunchPlayer}
            onOpen={openItem}
            onMenu={openMenu}
          />
        </ListContent>
        <DragOverlay visible={marks.dragging.isOverPage} hint={!folder.files.isNarrowed} />
      </div>
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={!isIncomplete && selectedItems.length === rows.count}
        selectAllDisabled={isIncomplete}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={barActionsOf(actions)}
        moreActions={moreActionsOf(actions)}
      />
      {menuOf(selectedItems.length ? selectionMenuOf(actions) : pageMenuOf(pageMenu))}
      {preview}
      {dialogs}
    </div>
  );
}
