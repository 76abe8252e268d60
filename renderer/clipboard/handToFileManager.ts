import type { DownloadStartInput } from '../../common/transferInputs';
import type { CopiedItems } from './ClipboardService';
import type { StartedDownload } from './downloadItemsToLocal';
import { type LocalPasteNeeds, removeCut, startDownloads } from './pasteToLocal';
import { waitForDownloads } from './waitForDownloads';

interface HandOverNeeds extends LocalPasteNeeds {
  /** Tells the file manager, and answers whether it has got the files: of cut ones, when it has taken them away. */
  handOver(folder: string, isWhole: boolean): Promise<boolean>;
  /** Ends the download and takes it off the list: nobody looks for files in that folder. */
  forget(taskId: string): Promise<unknown>;
}

/**
 * Brings items to a folder from which the file manager takes them. It waits meanwhile, and gets all or nothing. Cut items
 * leave the drive once it has taken them.
 */
export async function handToFileManager(
  copied: CopiedItems,
  folder: string,
  limit: AbortSignal,
  needs: HandOverNeeds,
): Promise<void> {
  const begun: string[] = [];
  const start = async (input: DownloadStartInput) => {
    limit.throwIfAborted();
    begun.push(input.taskId);
    await needs.start(input);
    // The others had been given up by then.
    if (limit.aborted) await needs.forget(input.taskId);
  };
  const bring = async () => {
    const listDir = (dirKey: string) => {
      limit.throwIfAborted();
      return needs.listDir(dirKey);
    };
    const downloads = await startDownloads(copied, folder, { ...needs, listDir, start });
    if (!(await waitForDownloads(needs.store, downloads))) throw new Error('Some downloads have ended early');
    return downloads;
  };
  const isLate = new Promise<never>((_, reject) =>
    limit.addEventListener('abort', () => reject(limit.reason), { once: true }),
  );
  isLate.catch(() => {}); // it may come when all is here
  let downloads: StartedDownload[];
  try {
    downloads = await Promise.race([bring(), isLate]);
    if (!(await needs.handOver(folder, true))) throw new Error('The file manager has not taken the files');
  } catch (error) {
    await needs.handOver(folder, false);
    throw error;
  } finally {
    await Promise.allSettled(begun.map(needs.forget));
  }
  if (copied.action === 'cut') await removeCut(copied.items, downloads, needs);
}
