import { useRef } from 'react';
import type { DiskItem } from '../../../../common/diskItem';
import { itemsIn } from '../../../fileList/rows/useListRows';
import { useService } from '../../../foundation/container/useService';
import { translate } from '../../../foundation/i18n/i18n';
import { attempt } from '../../../kit/message/attempt';
import { previewTypeOf } from '../../../preview/previewTypeOf';
import { usePreview } from '../../../preview/usePreview';
import { withWaitingPointer } from '../../../preview/withWaitingPointer';
import { nativeOpenServiceToken } from '../../../transfer/nativeEdit/NativeOpenService';
import { useSafeBox } from '../../service/useSafeBox';
import type { OpenBoxFolder } from './useOpenBoxFolder';

/** In milliseconds; a second click so soon is a part of the first. */
const oneClick = 500;

interface OpenItemOptions {
  folder: OpenBoxFolder;
  onOpenArchive: (archive: DiskItem) => void;
  onDownload: (item: DiskItem) => void;
}

/** Opens what lies in the box, each kind in its way. Whoever calls it draws `preview`. */
export function useOpenBoxItem({ folder, onOpenArchive, onDownload }: OpenItemOptions) {
  const { openFile } = useSafeBox();
  const nativeOpen = useService(nativeOpenServiceToken);
  const { previewFile, preview } = usePreview({ onDownload, place: folder.place.pdirKey });
  const last = useRef({ key: '', time: 0 });

  const openInApplication = (item: DiskItem) => {
    const now = { key: item.key, time: Date.now() };
    if (last.current.key === now.key && now.time - last.current.time < oneClick) return;
    last.current = now;
    void attempt(async () => {
      const request = nativeOpen.beginOpenRequest(item.key);
      try {
        await withWaitingPointer(openFile.runOrThrow(item, request));
      } catch (error) {
        if (!request.aborted && (error as Error).message !== 'cancel') throw error;
      } finally {
        nativeOpen.finishOpenRequest(item.key, request);
      }
    }, translate('打开失败'));
  };

  const openItem = (item: DiskItem): void => {
    const type = previewTypeOf(item);
    if (item.isDir) folder.enter(item);
    else if (type === 'compress') onOpenArchive(item);
    else if (type === 'image' || type === 'valdrenDoc') void previewFile(item, () => itemsIn(folder.rows));
    else openInApplication(item);
    if (!item.isDir) folder.clearSelection();
  };
  return { openItem, preview };
}
