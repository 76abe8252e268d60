import type { DiskItem } from '../../../common/diskItem';
import type { NativeOpenStatus } from '../../../common/nativeOpen';
import type { NativeOpenDownloadInfo } from '../../drive/services/DiskPreviewService';
import { extOfItem } from '../../fileList/kinds/fileKinds';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { AppDispatch } from '../../foundation/store/appState';
import { nativeOpenActions } from './nativeOpenSlice';

const localOpenExtensions = new Set(
  'xls xlsx csv doc docx ppt pptx txt rtf rft'.split(' '), // the last one is a typing error that files have
);

export const nativeOpenServiceToken = createServiceToken<NativeOpenService>('NativeOpenService');

/** Has cloud files opened in the applications of this machine. */
export class NativeOpenService {
  private readonly openRequests = new Map<string, AbortController>();

  constructor(
    private readonly needs: {
      platform: Pick<PlatformAdapter, 'runtime' | 'nativeOpen'>;
      dispatch: AppDispatch;
    },
  ) {}

  /** From now on only this request counts. Its signal tells when its user cancels it, or when another takes its place. */
  beginOpenRequest(fileId: string): AbortSignal {
    this.openRequests.get(fileId)?.abort();
    const request = new AbortController();
    this.openRequests.set(fileId, request);
    this.needs.dispatch(nativeOpenActions.openAsked(fileId));
    return request.signal;
  }

  finishOpenRequest(fileId: string, request: AbortSignal): void {
    if (!request.aborted) this.forget(fileId);
  }

  shouldOpenLocally(item: DiskItem): boolean {
    const { runtime } = this.needs.platform;
    return runtime.is('desktop') && localOpenExtensions.has(extOfItem(item) ?? '');
  }

  /** Done when a program has the file. Fails when there is none for it; all other failures `onStatus` tells. */
  async openNatively(
    { key, name, parentKey, grandParentKey = '' }: DiskItem,
    { nameNow = name, parentNow, ...info }: NativeOpenDownloadInfo,
  ): Promise<void> {
    // A service that tells no versions may name a key by which its lists don't know the folder: saves would miss the document.
    const isSure = info.fileVersion !== undefined || !parentKey;
    const pdirKey = (isSure && parentNow) || parentKey;
    await this.needs.platform.nativeOpen.open({
      ...info,
      source: 'drive',
      fileId: key,
      // What is saved goes to the file of this name there.
      fileName: nameNow,
      pdirKey,
      ppdirKey: pdirKey === parentKey ? grandParentKey : '',
    });
  }

  async cancelOpen(fileId: string): Promise<void> {
    this.drop(fileId);
    await this.needs.platform.nativeOpen.cancel(fileId);
  }

  onStatus(listener: (status: NativeOpenStatus) => void): () => void {
    return this.needs.platform.nativeOpen.onStatus(listener);
  }

  dispose(): void {
    for (const fileId of [...this.openRequests.keys()]) this.drop(fileId);
  }

  private drop(fileId: string): void {
    this.openRequests.get(fileId)?.abort();
    this.forget(fileId);
  }

  private forget(fileId: string): void {
    this.openRequests.delete(fileId);
    this.needs.dispatch(nativeOpenActions.askEnded(fileId));
  }
}
