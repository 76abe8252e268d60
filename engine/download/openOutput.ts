import path from 'node:path';
import type { DownloadTaskParams, TargetCapture } from '../types';
import { CheckpointOutput } from './CheckpointOutput';
import { MemoryOutput } from './MemoryOutput';
import type { Disk, Output } from './Output';
import { PartOutput } from './PartOutput';

const largestInMemory = 2 ** 20;

export async function openOutput(
  disk: Disk,
  { fileSize, blockSize, filePath, fileName }: DownloadTaskParams,
  original: TargetCapture | undefined,
  onError: (error: unknown) => void,
): Promise<Output> {
  const target = filePath + path.sep + fileName;
  if (fileSize > blockSize)
    return CheckpointOutput.open({ ...disk, size: fileSize, blockSize, target, original, onError });
  await disk.parts.tidy(filePath);
  if (fileSize && fileSize <= largestInMemory && !original)
    return new MemoryOutput(disk, filePath, target, fileSize);
  return PartOutput.open({ ...disk, size: fileSize, folder: filePath, target, original, onError });
}
