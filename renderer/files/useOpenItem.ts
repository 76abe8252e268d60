import type { DiskItem } from '../../common/diskItem';
import { itemsIn } from '../fileList/rows/useListRows';
import { previewTypeOf } from '../preview/previewTypeOf';
import { usePreview } from '../preview/usePreview';
import type { OpenFolder } from './useOpenFolder';

/** Opens what lies in the folder, each kind in its way. Whoever calls it draws `preview`. */
export function useOpenItem(folder: OpenFolder, onOpenArchive: (archive: DiskItem) => void) {
  const { previewFile, prelaunchPlayer, preview } = usePreview({ place: folder.place });
  const openFile = async (item: DiskItem) => {
    if (await previewFile(item, () => itemsIn(folder.rows))) folder.files.clearSelection();
  };
  const openItem = (item: DiskItem): void => {
    if (item.isDir) folder.openFolder(item);
    else if (previewTypeOf(item) === 'compress') onOpenArchive(item);
    else void openFile(item);
  };
  return { openItem, prelaunchPlayer, preview };
}
