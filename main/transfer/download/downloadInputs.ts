import type { Fields } from '../../../common/isRecord';
import type { DownloadInfo, DownloadStartInput } from '../../../common/transferInputs';
import { numberOrNothing, record, size, text, textOrNothing } from '../../bridge/checked';

/** What a page has sent, if it is one download. */
export function toDownloadStartInput(value: unknown): DownloadStartInput {
  const input = record(value);
  return {
    taskId: text(input.taskId),
    downloadInfo: toDownloadInfo(record(input.downloadInfo)),
    sourceFileId: given(input.sourceFileId),
    savePath: given(input.savePath),
    overwrite: input.overwrite === true,
    mayBeThere: input.mayBeThere === true,
    resumeLocalFilePath: given(input.resumeLocalFilePath),
    downloadOverwriteIdentity: given(input.downloadOverwriteIdentity),
    downloadCheckpointVersion: given(input.downloadCheckpointVersion),
    requireExistingCheckpoint: input.requireExistingCheckpoint === true,
  };
}

export const toDownloadInfo = (info: Fields): DownloadInfo => ({
  filename: text(info.filename),
  fileSize: size(info.fileSize),
  downloadUrl: text(info.downloadUrl),
  downloadIp: given(info.downloadIp),
  fileSha1: given(info.fileSha1),
  cookie: given(info.cookie),
  speedLimit: numberOrNothing(info.speedLimit),
  highPrority: info.highPrority === 1 ? 1 : 2,
  channelCount: numberOrNothing(info.channelCount),
  blockSize: numberOrNothing(info.blockSize),
});

const given = (value: unknown) => textOrNothing(value) || undefined;
