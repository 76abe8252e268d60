import type { MouseEvent } from 'react';
import { BatchActionBar } from '../../fileList/controls/BatchActionBar';
import { ListContent } from '../../fileList/controls/ListContent';
import { isControl } from '../../fileList/controls/rowEvents';
import type { FileActions } from '../../fileList/fileMenus';
import { ListStatus } from '../../fileList/rows/ListStatus';
import { useFileShortcuts } from '../../fileList/rows/useFileShortcuts';
import { usePageMenu } from '../../fileList/usePageMenu';
import { translate } from '../../foundation/i18n/i18n';
import { usePreview } from '../../preview/usePreview';
import type { PhotoList as LoadedPhotos } from '../library/usePhotoList';
import type { AlbumPhoto } from '../records';
import { PhotoList } from './PhotoList';
import { photoMenusOf } from './photoMenus';
import { photoToDiskItem } from './photoToDiskItem';
import type { PhotoViewProps } from './photoView';
import { usePhotoActions } from './usePhotoActions';
import type { PhotoRows } from './usePhotoRows';
import './PhotoView.css';

interface PhotoViewOptions extends PhotoViewProps {
  list: LoadedPhotos;
  shown: PhotoRows;
  /** What can be done here with the selected photos besides what can be done everywhere. */
  actions?: FileActions;
  emptyText: string;
  endText: string;
}

/** Photos by their dates, and all that can be done with them. */
export function PhotoView({ list, shown, actions: own, emptyText, endText, ...view }: PhotoViewOptions) {
  const { photos, initialized, loadMore } = list;
  const { rows, selection, selectedItems, clearSelection } = shown;
  const { previewFile, prelaunchPlayer, preview } = usePreview();
  const open = (photo: AlbumPhoto) =>
    void previewFile(photoToDiskItem(photo), () =>
      Array.from({ length: rows.count }, (_, index) => photoToDiskItem(rows.itemAt(index))),
    );
  const { dialogs, leaving, ...common } = usePhotoActions({
    selected: selectedItems,
    clearSelection,
    onOpen: open,
  });
  const actions = { ...common.actions, ...own };
  const menus = photoMenusOf(actions);
  const { openMenu, menuOf } = usePageMenu(selection);

  const isAny = selectedItems.length > 0;
  const isOne = selectedItems.length === 1;
  useFileShortcuts({
    onSelectAll: () => selection.setAll(true),
    onRename: () => isOne && actions.rename?.onClick(),
    onDelete: () => isAny && actions.delete?.onClick(),
    onDownload: () => isAny && (actions.download ?? actions.turboDownload)?.onClick(),
    onPreview: () => isOne && open(selectedItems[0]!),
  });
  /** The page opens its own menu there. */
  const letGo = ({ currentTarget, target }: MouseEvent) => {
    if (currentTarget.contains(target as Node) && !isControl(target)) selection.clear();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys let go of the selection, too
    <div className="photo-view" onContextMenu={letGo}>
      <ListContent
        count={photos.length}
        isLoading={!initialized}
        failure={list.error === null ? undefined : { message: list.error, isPartial: true }}
        empty={{ title: emptyText, hint: translate('上传照片后会显示在这里') }}
        onRetry={loadMore}
      >
        <PhotoList
          {...view}
          list={list}
          shown={shown}
          leaving={leaving}
          endText={endText}
          onClick={photo => prelaunchPlayer(photoToDiskItem(photo))}
          onOpen={open}
          onMenu={openMenu}
        />
      </ListContent>
      <ListStatus count={rows.count} selected={selection.selected} />
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={selectedItems.length === rows.count}
        hasMore={!list.finished}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={menus.bar}
        moreActions={menus.more}
      />
      {menuOf(menus.selection)}
      {preview}
      {dialogs}
    </div>
  );
}
