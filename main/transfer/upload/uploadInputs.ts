import type { Fields } from '../../../common/isRecord';
import type { ShaStartInput, UploadInfo, UploadStartInput } from '../../../common/transferInputs';
import { numberOrNothing, record, size, text, textOrNothing, texts } from '../../bridge/checked';

/** What a page has sent, if it is one upload. */
export function toUploadStartInput(value: unknown): UploadStartInput {
  const input = record(value);
  return {
    taskId: text(input.taskId),
    filePath: text(input.filePath),
    fileName: text(input.fileName),
    fileSize: size(input.fileSize),
    fileMark: textOrNothing(input.fileMark),
    goesFirst: input.goesFirst === true,
    uploadInfo: toUploadInfo(record(input.uploadInfo)),
  };
}

export function toShaStartInput(value: unknown): ShaStartInput {
  const input = record(value);
  return {
    taskId: text(input.taskId),
    filePath: text(input.filePath),
    fileSize: size(input.fileSize),
    blockSize: size(input.blockSize),
  };
}

const toUploadInfo = (info: Fields): UploadInfo => ({
  checkKey: text(info.checkKey),
  fileSha1: texts(info.fileSha1),
  serverName: textOrNothing(info.serverName) ?? '',
  serverIp: textOrNothing(info.serverIp) ?? '',
  serverPort: size(info.serverPort),
  channelCount: numberOrNothing(info.channelCount),
  extChannelCount: numberOrNothing(info.extChannelCount) ?? 0,
  blockSize: size(info.blockSize),
  uploadEx: textOrNothing(info.uploadEx) ?? '',
});
