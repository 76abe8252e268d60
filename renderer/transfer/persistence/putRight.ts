import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { DownloadTaskInput, UploadContext } from '../model/records';

/** Earlier versions kept what the service had sent, of whatever kind it was. None of it is dropped for that. */
export const putTaskRight = (task: TransferTaskSnapshot): TransferTaskSnapshot => ({
  ...task,
  name: nameOf(task.name),
  totalBytes: numberOf(task.totalBytes),
  loadedBytes: numberOf(task.loadedBytes),
  createdAt: numberOf(task.createdAt),
  errorMessage: textOf(task.errorMessage) ?? null,
  targetPath: textOf(task.targetPath),
  targetDirKey: textOf(task.targetDirKey),
});

export const putInputRight = (input: DownloadTaskInput): DownloadTaskInput => ({
  ...input,
  item: { ...input.item, name: nameOf(input.item.name) },
});

/** Earlier versions noted which file an upload was permitted to replace, and the version that this would make of it. */
export function putContextRight(
  context: UploadContext & { replacedId?: string; grantedVersion?: number },
): UploadContext {
  const { replacedId: key = '', grantedVersion, ...others } = context;
  // It is 0 where the service tells no versions.
  if (!grantedVersion) return others;
  return { ...others, replacing: { key, version: key ? grantedVersion - 1 : undefined, modifyTime: 0 } };
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);
const nameOf = (value: unknown) => (typeof value === 'number' ? String(value) : (textOf(value) ?? ''));
const numberOf = (value: unknown) => (typeof value === 'number' ? value : 0);
