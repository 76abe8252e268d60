import type { DiskItem } from '../../common/diskItem';
import type { AppStore } from '../foundation/store/appState';
import { isSent } from '../transfer/nativeEdit/EditTasks';
import type { CopiedItems } from './ClipboardService';
import { downloadItemsToLocal, type LocalDownloadNeeds, type StartedDownload } from './downloadItemsToLocal';
import { waitForDownloads } from './waitForDownloads';

export interface LocalPasteNeeds extends LocalDownloadNeeds {
  store: Pick<AppStore, 'getState' | 'subscribe'>;
  remove(items: DiskItem[]): Promise<unknown>;
}

/** All is here, but stays in the drive, too: that has something newer, or, with a `cause`, could not be asked. */
export class KeptInDriveError extends Error {
  override name = 'KeptInDriveError';
}

/** Brings items to a local folder. Cut ones leave the drive once every file of them is there. */
export async function pasteToLocal(
  copied: CopiedItems,
  folder: string,
  needs: LocalPasteNeeds,
): Promise<void> {
  const downloads = await startDownloads(copied, folder, needs);
  if (copied.action === 'copy') return;
  if (!(await waitForDownloads(needs.store, downloads))) throw new Error('Some downloads have ended early');
  await removeCut(copied.items, downloads, needs);
}

/** Others may have added files meanwhile, or saved some anew: those are nowhere else. */
export async function removeCut(
  items: DiskItem[],
  downloads: readonly StartedDownload[],
  needs: LocalPasteNeeds,
): Promise<void> {
  const contents = new Map(downloads.map(({ fileId, fileSha1 }) => [fileId, fileSha1]));
  const isKnown = await areKnown(items, contents, needs).catch(cause => {
    throw new KeptInDriveError('The drive could not be asked', { cause });
  });
  if (!isKnown) throw new KeptInDriveError();
  await needs.remove(items);
}

async function areKnown(
  items: DiskItem[],
  contents: ReadonlyMap<string, string>,
  needs: LocalPasteNeeds,
): Promise<boolean> {
  const files = items.filter(({ isDir }) => !isDir);
  if (!files.every(({ key }) => contents.has(key))) return false;
  const links = files.length ? await needs.fetchLinks(files) : [];
  if (!links.every(({ fileId, fileSha1 }) => contents.get(fileId) === fileSha1)) return false;
  // What was saved here may still have to be sent.
  const { uploads } = needs.store.getState().transfer;
  const unsent = uploads.filter(row => !isSent(row) && row.status !== 'canceled');
  const edited = new Set(unsent.map(({ nativeEditFileId }) => nativeEditFileId));
  if (files.some(({ key }) => edited.has(key))) return false;
  for (const { key, isDir } of items)
    if (isDir && !(await areKnown(await needs.listDir(key), contents, needs))) return false;
  return true;
}

/** What is cut has to come as a whole; of what is copied, online documents are left out. */
export async function startDownloads(
  { action, items }: CopiedItems,
  folder: string,
  needs: LocalDownloadNeeds,
): Promise<StartedDownload[]> {
  const { downloads, hasFailed, hasOnlineDocs } = await downloadItemsToLocal(items, folder, needs);
  if (hasFailed || (hasOnlineDocs && action === 'cut')) throw new Error('Some files have no download');
  return downloads;
}
