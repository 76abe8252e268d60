import type { DiskItem } from '../../common/diskItem';
import { useFileFeatures } from '../drive/fileFeatures';
import { translate } from '../foundation/i18n/i18n';
import { isStandIn } from './givenNames';
import { detailsOf } from './itemDetails';
import { useDragging } from './useDragging';
import { useFileActions } from './useFileActions';
import type { OpenFolder } from './useOpenFolder';

export type FolderActions = ReturnType<typeof useFolderActions>;

/** What can be done in the open folder and with what is selected there, and the dialogs that belong to it. */
export function useFolderActions(folder: OpenFolder, onOpen: (item: DiskItem) => void) {
  const { path, rows, selection, selectedItems, files, naming } = folder;
  const own = useFileActions({
    ...files,
    describe(items) {
      const dirName = path.length > 1 ? path.at(-1)!.name : translate('Harbel');
      return detailsOf(items, { label: translate('所在目录'), value: dirName });
    },
    onOpen,
    onRename: item => naming.startRename(naming.idOf(item)),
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
  return {
    /** With the selected files. */
    actions: selectedItems.some(isStandIn) ? { open, rename } : { ...own.actions, ...features.actions },
    pageActions: features.actions,
    paste: features.paste,
    leaving: own.leaving,
    cutKeys: features.cutKeys,
    dragging,
    dialogs: (
      <>
        {own.dialogs}
        {features.dialogs}
      </>
    ),
  };
}
