import { useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { diskPreviewServiceToken } from '../drive/services/DiskPreviewService';
import { useService } from '../foundation/container/useService';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import { nativeOpenServiceToken } from '../transfer/nativeEdit/NativeOpenService';
import { previewFile } from './previewFile';

/** What a page needs to show files. */
export function usePreview() {
  const previewService = useService(diskPreviewServiceToken);
  const nativeOpen = useService(nativeOpenServiceToken);
  const preview = useMemo(
    () => (item: DiskItem) => previewFile(item, { previewService, nativeOpen }),
    [previewService, nativeOpen],
  );
  return { previewFile: useAsyncAction(preview, { trackState: false }) };
}
