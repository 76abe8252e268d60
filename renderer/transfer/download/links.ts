import type { DownloadLink } from '../../../common/downloadLink';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { DownloadTaskInput } from '../model/records';
import type { ScheduledDownload } from './records';

/** How long a link is good, in milliseconds. */
export const linkLifetime = 600_000;

/** Of packages that a page has asked for by itself. Nobody could get them another link. */
const never = Number.MAX_SAFE_INTEGER;

export const fixedLink = (input: DownloadStartInput) => ({ input, expiresAt: never });

export const hasFixedLink = ({ link }: ScheduledDownload): boolean => link?.expiresAt === never;

export const isFresh = ({ link }: ScheduledDownload): boolean =>
  Boolean(link && link.expiresAt >= Date.now());

export function dropLink(task: ScheduledDownload): void {
  if (!hasFixedLink(task)) task.link = undefined;
}

/** What the host gets to know of the file. */
export function downloadInputOf(
  { taskId, item, packItems, savePath, overwrite, parentTaskId }: DownloadTaskInput,
  link: DownloadLink,
): DownloadStartInput {
  return {
    taskId,
    sourceFileId: packItems ? undefined : item.key,
    savePath,
    overwrite,
    // A folder that is downloaded once more is completed, not doubled.
    mayBeThere: parentTaskId !== undefined,
    downloadInfo: {
      filename: link.fileName || item.name,
      fileSize: link.fileSize,
      downloadUrl: link.downloadUrl,
      downloadIp: link.downloadIp,
      fileSha1: link.fileSha1,
      speedLimit: link.speedLimit,
      highPrority: link.highPrority,
      channelCount: link.channelCount || undefined,
      blockSize: link.blockSize || undefined,
      cookie: link.cookie,
    },
  };
}
