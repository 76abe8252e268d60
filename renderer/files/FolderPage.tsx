import type { DiskItem } from '../../common/diskItem';
import { useFileFeatures } from '../drive/fileFeatures';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { DragOverlay } from '../fileList/controls/DragOverlay';
import { ListContent } from '../fileList/controls/ListContent';
import {
  barActionsOf,
  type FileActions,
  moreActionsOf,
  pageMenuOf,
  selectionMenuOf,
} from '../fileList/fileMenus';
import type { TypeTab } from '../fileList/kinds/typeTabs';
import { useDocSubTabPreference, useSortPreference, useViewModePreference } from '../fileList/preferences';
import { usePageShortcuts } from '../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../fileList/usePageMenu';
import { useUser } from '../foundation/account/useUser';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { attempt } from '../kit/message/attempt';
import { previewTypeOf } from '../preview/previewTypeOf';
import { usePreview } from '../preview/usePreview';
import { FolderHeader } from './FolderHeader';
import { FolderList } from './FolderList';
import { isStandIn } from './givenNames';
import { detailsOf } from './itemDetails';
import { sortFields } from './sortFields';
import { useDragging } from './useDragging';
import { useFileActions } from './useFileActions';
import { useOnlineDocument } from './useOnlineDocument';
import { useOpenFolder } from './useOpenFolder';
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
  const user = useUser();

  const folder = useOpenFolder({
    tab,
    docSubTab,
    sort,
    onArrive({ triggerRenameKey, triggerCreateFolder, triggerCreate, targetArchive }) {
      if (targetArchive) onOpenArchive(targetArchive);
      if (triggerRenameKey) naming.startRename(triggerRenameKey);
      if (triggerCreateFolder) naming.startFolder();
      if (triggerCreate === 'offline') features.actions.offlineDownload?.onClick();
      else if (triggerCreate) void createDocument(triggerCreate);
    },
  });
  const { disk, walk, typeTab, category, rows, selection, selectedItems, files, naming, isIncomplete } =
    folder;
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const { path } = walk;
  const leftFolder = useLeftFolder(path) ?? leftArchive;
  const createDocument = useOnlineDocument(path, files.refresh);

  const showTab = (tab: TypeTab) => {
    folder.letGo();
    onTabChange(tab);
  };
  /** Under another tab the new item might not be seen. */
  const createFolder = () => {
    if (typeTab !== 'all') showTab('all');
    naming.startFolder();
  };

  const refresh = async () => {
    if (user.status === 'rejected') {
      const account = user.fetchUserInfo.runOrThrow({ trial: true });
      // It may have failed in the background. Only without a folder does the page wait for it.
      if (walk.current) account.catch(() => {});
      else if (!(await attempt(() => account))) return;
    }
    // Rows stay on screen when they can't be refreshed, and only a notice tells it.
    const isEmpty = folder.failure && rows.count === 0;
    if (isEmpty) await (category ?? walk).listAgain();
    else await attempt(() => (category ? category.refresh() : disk.refresh.runOrThrow()));
  };

  const { previewFile, prelaunchPlayer, preview } = usePreview();
  const openFile = async (item: DiskItem) => {
    const listed = () => Array.from({ length: rows.count }, (_, index) => rows.itemAt(index));
    if (await previewFile(item, listed)) folder.files.clearSelection();
  };
  const openItem = (item: DiskItem) => {
    if (item.isDir) folder.openFolder(item);
    else if (previewTypeOf(item) === 'compress') onOpenArchive(item);
    else void openFile(item);
  };

  const startRename = (item: DiskItem) => naming.startRename(naming.idOf(item));
  const own = useFileActions({
    ...files,
    describe: items => {
      const dirName = path.length > 1 ? path.at(-1)!.name : translate('Harbel');
      return detailsOf(items, { label: translate('所在目录'), value: dirName });
    },
    onOpen: openItem,
    onRename: startRename,
  });
  const features = useFileFeatures(files);
  const dragging = useDragging({
    rows,
    selection,
    selectedItems,
    onMove: (items, { key }) => void own.move(items, key),
    onDropFiles: features.takeDropped,
  });
  const { open, rename } = own.actions;
  const actions: FileActions = selectedItems.some(isStandIn)
    ? { open, rename }
    : { ...own.actions, ...features.actions };
  const userFailure =
    user.status === 'rejected' && !walk.current
      ? { message: translate('加载用户信息失败，请刷新重试') }
      : undefined;
  const isGrid = viewMode === 'grid';
  const pageActions: FileActions = {
    ...features.actions,
    refresh: useRefreshShortcut(() => void refresh()),
    switchView: {
      label: isGrid ? translate('列表视图') : translate('缩略图视图'),
      icon: isGrid ? 'view-list' : 'view-grid',
      onClick: () => setViewMode(isGrid ? 'list' : 'grid'),
    },
    createFolder: { label: translate('新建文件夹'), icon: 'folder-add', onClick: createFolder },
  };

  const selectedOne = selectedItems.length === 1 ? selectedItems[0] : undefined;
  const selectAll = (isSelected: boolean) => {
    if (!isSelected || !isIncomplete) selection.setAll(isSelected);
  };
  usePageShortcuts({
    onRename: () => selectedOne && startRename(selectedOne),
    onDelete: () => selectedItems.length > 0 && actions.delete?.onClick(),
    onSelectAll: () => selectAll(true),
    onDownload: () => (actions.download ?? actions.turboDownload)?.onClick(),
    onPreview: () => selectedOne && openItem(selectedOne),
    onCopy: () => selectedItems.length > 0 && actions.copy?.onClick(),
    onCut: () => selectedItems.length > 0 && actions.cut?.onClick(),
    onPaste: () => features.paste?.(),
  });

  return (
    <div className="files-page" {...pageEvents}>
      <FolderHeader
        path={path}
        onJump={walk.jumpTo}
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
        actions={pageActions}
        onNewFolder={createFolder}
        onNewDocument={kind => void createDocument(kind)}
      />
      <div className="files-page__content">
        <ListContent
          count={rows.count}
          isLoading={isIncomplete}
          failure={folder.failure ?? userFailure}
          empty={
            category
              ? { title: translate('暂无内容') }
              : { title: translate('暂无文件'), hint: translate('上传或新建文件夹后会显示在这里') }
          }
          onRetry={refresh}
        >
          <FolderList
            {...folder}
            leaving={own.leaving}
            cutKeys={features.cutKeys}
            dragging={dragging}
            viewMode={viewMode}
            sort={sort}
            onSortChange={setSort}
            leftFolder={leftFolder}
            resetKey={[path.at(-1)?.key, typeTab, docSubTab].join('|')}
            onClick={prelaunchPlayer}
            onOpen={openItem}
            onMenu={openMenu}
          />
        </ListContent>
        <DragOverlay visible={dragging.isOverPage} />
      </div>
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={!isIncomplete && selectedItems.length === rows.count}
        selectAllDisabled={isIncomplete}
        onSelectAllChange={selectAll}
        onCancel={selection.clear}
        actions={barActionsOf(actions)}
        moreActions={moreActionsOf(actions)}
      />
      {menuOf(selectedItems.length ? selectionMenuOf(actions) : pageMenuOf(pageActions))}
      {preview}
      {own.dialogs}
      {features.dialogs}
    </div>
  );
}
