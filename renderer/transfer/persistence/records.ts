import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { DownloadTaskInput, MadeFolder, UploadContext } from '../model/records';

export const listNames = ['uploads', 'downloads', 'offline'] as const;
export type ListName = (typeof listNames)[number];
export type TaskLists = Record<ListName, TransferTaskSnapshot[]>;

/** The id of an unfinished task, or so many tasks of a chunk, in the order in which they lie there. */
export type OrderEntry = string | [chunk: number, count: number];
export type ListOrders = Record<ListName, OrderEntry[]>;

/** What is kept of tasks beside their rows. */
export interface SideRecords {
  uploadContexts: Record<string, UploadContext>;
  downloadContexts: Record<string, DownloadStartInput>;
  downloadPendingInputs: Record<string, DownloadTaskInput>;
  /** Where the rest of a folder upload belongs, whatever the folder is called by now. */
  uploadFolders: Record<string, MadeFolder>;
}

/** An account's lists as they are stored: unfinished tasks here, the others in chunks that seldom change. */
export interface TransferPersistenceMeta extends TaskLists, SideRecords {
  v: 2;
  /** Written by the quit with this revision, and by nobody since. */
  quitRevision?: string;
  order: ListOrders;
  chunks: number[];
}

export const emptyLists = (): TaskLists => ({ uploads: [], downloads: [], offline: [] });
