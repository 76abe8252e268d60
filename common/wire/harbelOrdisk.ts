import { command, commandsOf } from './command';
import type { DirEntry, FileEntry } from './harbelOrdiskClient';

export const harbelOrdisk = commandsOf('harbelOrdisk', {
  /** One zip of several entries, made while it is sent. */
  DiskFilePackageDownload: command<PackageDownloadRequest, PackageDownloadAnswer>(2403),
  DiskDirBatchList: command<DirBatchListRequest, DirBatchListAnswer>(2209),
});

export interface PackageDownloadRequest {
  pdir_list: {
    pdir_key: string;
    dir_list: { dir_key: string; dir_name?: string }[];
    file_list: { file_id: string; filename?: string }[];
  }[];
  /** Percent-encoded, without ".zip". */
  zip_filename: string;
}

export interface PackageDownloadAnswer {
  download_url: string;
  https_download_url?: string;
  cookie_name: string;
  cookie_value: string;
  cookie?: string;
  zip_filename: string;
}

export interface DirBatchListRequest {
  pdir_key: string;
  dir_list: {
    dir_key: string;
    dir_name: string;
    get_type: number;
    start: number;
    count: number;
    sort_field: number;
    reverse_order: boolean;
    get_abstract_url: boolean;
    get_dir_detail_info: boolean;
  }[];
}

export interface DirBatchListing {
  finish_flag?: boolean;
  FileItem_items?: FileEntry[];
  DirItem_items?: DirEntry[];
}

export interface DirBatchListAnswer extends DirBatchListing {
  dir_list?: (DirBatchListing & {
    dir_key: string;
    retcode?: number;
    retmsg?: string;
    file_list?: FileEntry[];
    dir_list?: DirEntry[];
  })[];
}
