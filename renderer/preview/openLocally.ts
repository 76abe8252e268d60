import type { DiskItem } from '../../common/diskItem';
import type { DiskPreviewService } from '../drive/services/DiskPreviewService';
import { isOfflineError } from '../foundation/network/useAsyncAction';
import type { NativeOpenService } from '../transfer/nativeEdit/NativeOpenService';

interface Needs {
  previewService: DiskPreviewService;
  nativeOpen: NativeOpenService;
}

/**
 * Opens a file in an application of this machine. False when there is none for it, or when that fails: then it may still
 * be shown in another way. Nobody hears of a failure when its user has changed his mind.
 */
export async function openLocally(item: DiskItem, { previewService, nativeOpen }: Needs): Promise<boolean> {
  if (!nativeOpen.shouldOpenLocally(item)) return false;
  const request = nativeOpen.beginOpenRequest(item.key);
  try {
    const info = await previewService.fetchDownloadInfoForNativeOpen(item);
    if (!request.aborted) await nativeOpen.openNatively(item, info);
    return true;
  } catch (error) {
    if (request.aborted || (error as Error).message === 'cancel') return true;
    // Without a connection nothing else shows it either.
    if (isOfflineError((error as Error).cause)) throw error;
    return false;
  } finally {
    nativeOpen.finishOpenRequest(item.key, request);
  }
}
