import type { DiskItem } from '../../common/diskItem';
import type { AppStore } from '../foundation/store/appState';
import type { CopiedItems } from './ClipboardService';
import { downloadItemsToLocal, type LocalDownloadNeeds } from './downloadItemsToLocal';
import { waitForDownloads } from './waitForDownloads';

interface LocalPasteNeeds extends LocalDownloadNeeds {
  store: Pick<AppStore, 'getState' | 'subscribe'>;
  remove(items: DiskItem[]): Promise<unknown>;
}

/** Brings items to a local folder. Cut ones leave the drive once every file of them is there. */
export async function pasteToLocal(
  { action, items }: CopiedItems,
  folder: string,
  needs: LocalPasteNeeds,
): Promise<void> {
  const { taskIds, isWhole } = await downloadItemsToLocal(items, folder, needs);
  if (!isWhole) throw new Error('Some files have no download');
  if (action === 'copy') return;
  if (!(await waitForDownloads(needs.store, taskIds))) throw new Error('Some downloads have ended early');
  await needs.remove(items);
}
