import { useMemo } from 'react';
import { useNavigate } from 'react-router';
import { useFileFeatures } from '../../drive/fileFeatures';
import type { SelectedFiles } from '../../drive/SelectedFiles';
import type { FileActions } from '../../fileList/fileMenus';
import { DeleteSelectedDialog } from '../../files/DeleteSelectedDialog';
import { useFileActions } from '../../files/useFileActions';
import { translate } from '../../foundation/i18n/i18n';
import type { FilesNavState } from '../../foundation/page/navigationBus';
import { useAlbumActions } from '../library/useAlbumActions';
import type { AlbumPhoto } from '../records';
import { photoDetails } from './photoDetails';
import { photoToDiskItem } from './photoToDiskItem';

interface PhotoActionsOptions {
  selected: readonly AlbumPhoto[];
  clearSelection: () => void;
  onOpen: (photo: AlbumPhoto) => void;
}

/** What can be done with the selected photos wherever they are listed, and the dialogs that belong to it. */
export function usePhotoActions({ selected, clearSelection, onOpen }: PhotoActionsOptions) {
  const { removePhotosLocal, recheck } = useAlbumActions();
  const navigate = useNavigate();
  const items = useMemo(() => selected.map(photoToDiskItem), [selected]);
  const files: SelectedFiles = {
    selected: items,
    hasFavorites: true,
    gathered: {
      removed: items => removePhotosLocal(items.map(({ key }) => key)),
      // The library has files from all folders, and hears of new names by itself.
      moved() {},
      renamed() {},
    },
    refresh: recheck,
    clearSelection,
  };
  const own = useFileActions({
    ...files,
    describe: items => photoDetails(items, selected),
    DeleteDialog: DeleteSelectedDialog,
    onOpen: () => onOpen(selected[0]!),
  });
  const features = useFileFeatures(files);
  const locate = () => {
    const state: FilesNavState = { targetDirKey: selected[0]!.pdirKey };
    void navigate('/files/all', { state });
  };
  const actions: FileActions = {
    ...own.actions,
    locate: { label: translate('跳转到目录'), icon: 'jump', onClick: locate },
    ...features.actions,
  };
  return {
    actions,
    leaving: own.leaving,
    dialogs: (
      <>
        {own.dialogs}
        {features.dialogs}
      </>
    ),
  };
}
