import type { DiskItem } from '../../common/diskItem';
import type { DownloadLink } from '../../common/downloadLink';
import type { DownloadStartInput } from '../../common/transferInputs';
import { isOnlineDoc } from '../foundation/helpers/fileTypes';
import { createLogger } from '../foundation/log';
import { checkLocalName } from '../transfer/download/checkLocalName';
import { downloadInputOf } from '../transfer/download/links';
import { localFolderPath } from '../transfer/download/localFolderPath';

const log = createLogger('clipboard');

export interface LocalDownloadNeeds {
  listDir(dirKey: string): Promise<DiskItem[]>;
  fetchLinks(files: DiskItem[]): Promise<DownloadLink[]>;
  ensureDir(path: string): Promise<unknown>;
  start(input: DownloadStartInput): Promise<unknown>;
}

export interface StartedDownload {
  taskId: string;
  fileId: string;
  fileSha1: string;
}

interface StartedDownloads {
  downloads: StartedDownload[];
  /** Some files are not on their way. */
  hasFailed: boolean;
  /** They are left out: there is nothing to download. */
  hasOnlineDocs: boolean;
}

/** Starts to bring the items to a local folder, with all that lies in them. */
export async function downloadItemsToLocal(
  items: readonly DiskItem[],
  folder: string,
  needs: LocalDownloadNeeds,
): Promise<StartedDownloads> {
  for (const { name } of items) checkLocalName(name, folder);
  const files = items.filter(({ isDir }) => !isDir);
  const wanted = files.filter(file => !isOnlineDoc(file));
  const downloads = await startFiles(wanted, folder, needs);
  let hasFailed = downloads.length < wanted.length;
  let hasOnlineDocs = wanted.length < files.length;
  for (const { key, name } of items.filter(({ isDir }) => isDir)) {
    const path = localFolderPath(folder, name);
    await needs.ensureDir(path);
    const below = await downloadItemsToLocal(await needs.listDir(key), path, needs);
    downloads.push(...below.downloads);
    hasFailed ||= below.hasFailed;
    hasOnlineDocs ||= below.hasOnlineDocs;
  }
  return { downloads, hasFailed, hasOnlineDocs };
}

/** Answers those that could be started. */
async function startFiles(
  files: DiskItem[],
  folder: string,
  needs: LocalDownloadNeeds,
): Promise<StartedDownload[]> {
  if (!files.length) return [];
  const links = new Map((await needs.fetchLinks(files)).map(link => [link.fileId, link]));
  const started: StartedDownload[] = [];
  for (const item of files) {
    const createdAt = Date.now();
    const taskId = `task-paste-${createdAt}-${Math.random().toString(36).slice(2, 8)}`;
    try {
      const link = links.get(item.key);
      if (!link?.downloadUrl) throw new Error('There is no link');
      if (link.fileName) checkLocalName(link.fileName, folder);
      const input = { taskId, item, savePath: folder, overwrite: true, createdAt };
      // A file manager doesn't wait for a slow one.
      await needs.start(downloadInputOf(input, { ...link, speedLimit: 0 }));
      started.push({ taskId, fileId: item.key, fileSha1: link.fileSha1 });
    } catch (error) {
      log.error('[downloadItemsToLocal]', item.name, error);
    }
  }
  return started;
}
