import type { DiskItem } from '../../common/diskItem';
import type { AppStore } from '../foundation/store/appState';
import type { CopiedItems } from './ClipboardService';
import { downloadItemsToLocal, type LocalDownloadNeeds } from './downloadItemsToLocal';
import { waitForDownloads } from './waitForDownloads';

export interface LocalPasteNeeds extends LocalDownloadNeeds {
  store: Pick<AppStore, 'getState' | 'subscribe'>;
  remove(items: DiskItem[]): Promise<unknown>;
}

/** Brings items to a local folder. Cut ones leave the drive once every file of them is there. */
export async function pasteToLocal(
  copied: CopiedItems,
  folder: string,
  needs: LocalPasteNeeds,
): Promise<void> {
  const taskIds = await startDownloads(copied, folder, needs);
  if (copied.action === 'copy') return;
  if (!(await waitForDownloads(needs.store, taskIds))) throw new Error('Some downloads have ended early');
  await needs.remove(copied.items);
}

/** Answers the tasks. What is cut has to come as a whole; of what is copied, online documents are left out. */
export async function startDownloads(
  { action, items }: CopiedItems,
  folder: string,
  needs: LocalDownloadNeeds,
): Promise<string[]> {
  const { taskIds, hasFailed, hasOnlineDocs } = await downloadItemsToLocal(items, folder, needs);
  if (hasFailed || (hasOnlineDocs && action === 'cut')) throw new Error('Some files have no download');
  return taskIds;
}
