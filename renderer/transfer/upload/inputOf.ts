import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { UploadIntent, UploadTaskInput } from '../model/records';

/** What the scheduler needs of a new task. */
export function inputOf(
  { id: taskId, name: displayName, totalBytes, createdAt }: TransferTaskSnapshot,
  { filePaths, seen, ...intent }: UploadIntent,
  file: Pick<UploadTaskInput, 'filePath' | 'fileName' | 'relDir' | 'dirBatchId'>,
): UploadTaskInput {
  return { ...intent, ...file, taskId, displayName, fileSize: totalBytes || undefined, createdAt };
}
