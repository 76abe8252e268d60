import type { DownloadLink } from '../../../common/downloadLink';
import type { Loose } from '../../../common/wire/command';
import type { BatchDownloadAnswer, ShareDownloadEntry } from '../../../common/wire/harbelOrdiskClient';

const defaultSpeedLimit = 200 * 1024;
const defaultBlockSize = 512 * 1024;

interface LinkCookie {
  cookie_name?: string;
  cookie_value?: string;
  cookie?: string;
}

const cookiePairOf = ({ cookie_name, cookie_value }: LinkCookie) =>
  cookie_name && cookie_value ? `${cookie_name}=${cookie_value}` : '';

/** Of a link into the user's own drive. */
export const driveCookieOf = (entry: LinkCookie): string => cookiePairOf(entry) || entry.cookie || '';

type DriveEntry = Loose<BatchDownloadAnswer['file_list'][number]>;

/** The link of a file in the user's own drive. */
export function mapDriveLink(entry: DriveEntry): DownloadLink {
  const downloadUrl = entry.https_download_url || entry.download_url || '';
  const { concurrent = 0 } = entry;
  return {
    fileId: entry.file_id ?? '',
    fileName: entry.filename || nameInAddress(downloadUrl),
    fileSize: entry.file_size ?? 0,
    downloadUrl,
    cookie: driveCookieOf(entry),
    downloadIp: entry.outside_download_ip ?? '',
    fileSha1: entry.file_sha ?? '',
    fileVersion: entry.file_version,
    nameNow: entry.filename || undefined,
    parentNow: entry.pdir_key || undefined,
    speedLimit: entry.org_speed ?? defaultSpeedLimit,
    highPrority: 2,
    channelCount: concurrent > 0 ? concurrent : undefined,
    blockSize: defaultBlockSize,
  };
}

function nameInAddress(address: string): string {
  if (!URL.canParse(address)) return '';
  const { searchParams, pathname } = new URL(address);
  const given = searchParams.get('fname');
  if (given) return decoded(given);
  const last = pathname.split('/').findLast(Boolean) ?? '';
  return last.includes('.') ? decoded(last) : '';
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Some answers about shares already have the names of a `DownloadLink`. */
export type ShareLinkEntry = Loose<ShareDownloadEntry> &
  Partial<Omit<DownloadLink, 'highPrority'>> & { highPrority?: number | boolean; isHighPriority?: boolean };

export interface ShareLinkAnswer {
  file_list?: ShareLinkEntry[];
  fileList?: ShareLinkEntry[];
}

export const mapDownloadLinkList = ({ file_list, fileList = [] }: ShareLinkAnswer) => ({
  fileList: (file_list ?? fileList).map(mapDownloadLinkEntry),
});

/** The link of a file that somebody shares. */
export const mapDownloadLinkEntry = (entry: ShareLinkEntry): DownloadLink => ({
  fileId: entry.file_id ?? entry.fileId ?? '',
  fileName: entry.filename ?? entry.fileName ?? '',
  fileSize: entry.file_size ?? entry.fileSize ?? 0,
  downloadUrl: entry.https_download_url || entry.download_url || entry.downloadUrl || '',
  cookie: entry.cookie || cookiePairOf(entry),
  downloadIp: entry.outside_download_ip ?? entry.downloadIp ?? '',
  fileSha1: entry.file_sha ?? entry.fileSha1 ?? '',
  speedLimit: entry.speed_limit ?? entry.speedLimit ?? defaultSpeedLimit,
  highPrority: Number(entry.high_prority ?? entry.highPrority ?? entry.isHighPriority ?? 0) > 0 ? 1 : 2,
  channelCount: entry.channel_count ?? entry.channelCount,
  blockSize: entry.block_size ?? entry.blockSize ?? defaultBlockSize,
});
