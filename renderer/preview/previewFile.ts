import type { DiskItem } from '../../common/diskItem';
import type { NativeOpenService } from '../transfer/nativeEdit/NativeOpenService';
import { type PlayNeeds, playVideo } from './playVideo';
import { previewTypeOf } from './previewTypeOf';

/** What shows a file. */
export type PreviewResult = { item: DiskItem } & (
  | { type: 'nativeOpen' }
  /** The player's own window, once this comes back. */
  | { type: 'videoNative'; playPromise: Promise<void> }
  /** Nothing can show it. */
  | { type: 'none' }
);

export interface PreviewNeeds extends PlayNeeds {
  nativeOpen: NativeOpenService;
}

/** Opens a file where its kind is shown. */
export async function previewFile(item: DiskItem, needs: PreviewNeeds): Promise<PreviewResult> {
  if (needs.nativeOpen.shouldOpenLocally(item)) {
    await openLocally(item, needs);
    return { type: 'nativeOpen', item };
  }
  if (previewTypeOf(item) === 'video')
    return { type: 'videoNative', item, playPromise: playVideo(item, needs) };
  return { type: 'none', item };
}

/** Nobody hears of a failure when its user has changed his mind. */
async function openLocally(item: DiskItem, { previewService, nativeOpen }: PreviewNeeds): Promise<void> {
  const request = nativeOpen.beginOpenRequest(item.key);
  const isCurrent = () => nativeOpen.isCurrentOpenRequest(item.key, request);
  try {
    const info = await previewService.fetchDownloadInfoForNativeOpen(item);
    if (isCurrent()) await nativeOpen.openNatively(item, info, 'drive');
  } catch (error) {
    if (isCurrent()) throw error;
  } finally {
    nativeOpen.finishOpenRequest(item.key, request);
  }
}
