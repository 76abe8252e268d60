import type { UploadIntent, UploadTaskInput } from '../model/records';

/** What the scheduler needs of a task. */
export function inputOf(
  task: Pick<UploadTaskInput, 'taskId' | 'displayName' | 'fileName' | 'fileSize' | 'createdAt'>,
  { pdirKey, fileExistOption, safeToken, targetPath }: UploadIntent,
  filePath: string,
  ppdirKey: string,
  inFolder?: { relDir: string; dirBatchId: string },
): UploadTaskInput {
  return { ...task, filePath, pdirKey, ppdirKey, ...inFolder, fileExistOption, safeToken, targetPath };
}
