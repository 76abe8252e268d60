import { command, commandsOf } from './command';

export const harbelOrdisk = commandsOf('harbelOrdisk', {
  /** One zip of several entries, made while it is sent. */
  DiskFilePackageDownload: command<PackageDownloadRequest, PackageDownloadAnswer>(2403),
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
  zip_filename: string;
}
